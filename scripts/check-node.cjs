// Loaded before each command, also by a Node too old to read the command itself: no newer syntax here.
const [major, minor] = process.versions.node.split('.').map(Number)
// The bundler runs on no other versions.
const isWanted = major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)
if (!isWanted) {
  console.error(
    `Orrelin OS needs Node 20.19, 22.12 or newer. This is Node ${process.versions.node}. Get a newer one from https://nodejs.org, then try again.`,
  )
  process.exit(1)
}
