import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { boardroomChatLaunch, boardroomDebateLaunch } from './launches.ts'

test.each([
  ["it's $HOME `now`", false, ["it's $HOME `now`", '--no-post']],
  ['stop\x03\rreboot\r\n', true, ['stop  reboot', '--post']],
  ['--post it', false, [' --post it', '--no-post']],
])('the issue %j reaches the debate as one word', (issue, queueDiscord, received) => {
  const core = temporaryFolder({
    'scripts/boardroom-debate.sh': 'printf "%s\\n" "$@"',
    'scripts/boardroom-feed-local-sync.js': 'console.log("synced")',
  })
  const { command } = boardroomDebateLaunch(core, issue, queueDiscord)
  const output = execFileSync('bash', ['-c', command], { encoding: 'utf8' })
  expect(output.split('\n')).toEqual([...received, 'synced', ''])
})

test('there is no debate without an issue or a script', () => {
  const core = temporaryFolder()
  expect(() => boardroomDebateLaunch(core, ' \n', false)).toThrow('Boardroom issue is required')
  expect(() => boardroomDebateLaunch(core, 'Why?', false)).toThrow(
    'Core boardroom-debate.sh is missing',
  )
})

test('a chat begins with its prompt, in a file of a harmless name', () => {
  const promptFolder = join(temporaryFolder(), 'claude-prompts')
  const request = { coreRoot: '/core', promptFolder, now: 36 }
  const launch = boardroomChatLaunch({
    ...request,
    debateFile: '../pri ces.MD',
    inquiry: ` ${'why '.repeat(2000)}`,
  })
  expect(launch).toMatchObject({ cwd: '/core', name: 'Boardroom · ..prices.MD' })
  expect(basename(launch.promptFile)).toBe('boardroom-..prices.md')
  expect(statSync(launch.promptFile).mode & 0o777).toBe(0o600)
  expect(readFileSync(launch.inquiryFile!, 'utf8')).toHaveLength(4000)
  const given = execFileSync('bash', ['-c', launch.command.replace('claude', 'printf %s')], {
    encoding: 'utf8',
  })
  expect(given).toContain('transcript file "..prices.MD" if it exists')
  expect(given).toMatch(/\n\nOperator:\nwhy why/)

  const general = boardroomChatLaunch({ ...request, debateFile: '', inquiry: ' ' })
  expect(general).toMatchObject({ name: 'Boardroom', debateFile: null, inquiryFile: null })
  expect(readdirSync(promptFolder)).toHaveLength(3)
})
