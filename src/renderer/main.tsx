import { createRoot } from 'react-dom/client'
import { RendererErrorBoundary } from './onboarding/RendererErrorBoundary.tsx'
import { pageState } from './page-state.ts'
import { WorkbenchRoot } from './shell/WorkbenchRoot.tsx'
import './styles/base.css'

// On macOS, the window's own buttons lie inside the page; the top bar leaves them room.
if (navigator.platform.toLowerCase().includes('mac')) document.body.classList.add('platform-mac')

await pageState.opened
createRoot(document.getElementById('root')!).render(
  <RendererErrorBoundary>
    <WorkbenchRoot />
  </RendererErrorBoundary>,
)
