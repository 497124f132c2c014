import logo from './logo.svg'

export const APP_LOGO_URL = logo
