// Runs a program until whoever started this one closes the input, also by being killed. Then the
// program ends and its folder goes. The lines "down" and "up" end it and start it again meanwhile.
import { spawn } from 'node:child_process'
import { rmSync } from 'node:fs'
import { createInterface } from 'node:readline'

const { folder, program, args, options } = JSON.parse(process.argv[2])
let isWanted = true
let child
let ended

function start() {
  child = spawn(program, args, { ...options, stdio: ['ignore', 'inherit', 'inherit'] })
  ended = new Promise((resolve) => child.on('exit', resolve))
  void ended.then(() => isWanted && finish())
}

function finish() {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  process.exit()
}

async function end() {
  child.kill('SIGINT')
  await ended
}

start()
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => end().then(finish))
for await (const line of createInterface(process.stdin)) {
  isWanted = line === 'up'
  if (isWanted) start()
  else await end()
}
await end()
finish()
