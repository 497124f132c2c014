import { execFileSync } from 'node:child_process'
import { temporaryFolder } from '../application/test-folder.ts'

export function git(folder: string, ...args: string[]): string {
  return execFileSync('git', args, { cwd: folder, encoding: 'utf8', stdio: 'pipe' })
}

/** For tests: a repository with these files committed. */
export function createTestRepository(files: Record<string, string> = {}): string {
  const folder = temporaryFolder(files)
  initRepository(folder)
  return folder
}

export function initRepository(folder: string): void {
  git(folder, 'init', '--quiet', '--initial-branch=main')
  git(folder, 'config', 'user.name', 'Test')
  git(folder, 'config', 'user.email', 'test@example.com')
  git(folder, 'config', 'commit.gpgsign', 'false')
  git(folder, 'add', '--all')
  git(folder, 'commit', '--quiet', '--allow-empty', '--message', 'Start')
}
