import { vi } from 'vitest'

// Outside of the app no main process publishes the bridge that the page state needs.
vi.mock('./page-state.ts', () => import('./test-page-state.ts'))
