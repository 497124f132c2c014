// npm start: installs and builds what is missing, then runs the app.
import { prepareApp } from './prepare.mjs'
import { runApp } from './run.mjs'

await prepareApp()

const { DISPLAY, WAYLAND_DISPLAY } = process.env
if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY) {
  console.log('This machine has no display: Orrelin OS runs without a visible window.')
}
process.exit(await runApp())
