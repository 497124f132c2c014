import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { Welcome } from './application/Welcome.tsx'
import './styles/base.css'

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <Welcome />
  </StrictMode>,
)
