import { readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import type { FolderPickerOptions } from '../api.ts'
import type { DialogStep } from './dialog-window.ts'
import { escapeHtml } from './html.ts'

/** Looks at folders and answers one; it creates and changes nothing. */
export async function folderPickerStep(
  options: FolderPickerOptions,
  url: URL,
): Promise<DialogStep<string[]>> {
  const query = url.searchParams
  const start = options.defaultPath ?? homedir()
  const shown = resolveTyped(query.get('folder') || start, query.get('from') ?? start)
  const showHidden = query.has('hidden')
  const listed = await listFolders(shown, showHidden)

  if (url.pathname === '/choose' && !('error' in listed)) {
    const picked = options.allowMultiple ? query.getAll('picked') : []
    return { answer: picked.length > 0 ? picked : [shown] }
  }
  return { title: options.title, body: renderPicker(options, shown, showHidden, listed) }
}

function resolveTyped(text: string, from: string): string {
  if (text === '~' || /^~[\\/]/.test(text)) return path.join(homedir(), text.slice(1))
  return path.resolve(from, text)
}

type Listed = { names: string[] } | { error: string }

async function listFolders(folder: string, showHidden: boolean): Promise<Listed> {
  try {
    const entries = await readdir(folder, { withFileTypes: true })
    const areFolders = await Promise.all(
      entries.map(async (entry) => {
        if (!showHidden && entry.name.startsWith('.')) return false
        if (!entry.isSymbolicLink()) return entry.isDirectory()
        return stat(path.join(folder, entry.name)).then(
          (target) => target.isDirectory(),
          () => false,
        )
      }),
    )
    const names = entries.filter((_, index) => areFolders[index]).map(({ name }) => name)
    return { names: names.sort((a, b) => a.localeCompare(b, undefined, { numeric: true })) }
  } catch (error) {
    return { error: explain((error as NodeJS.ErrnoException).code) }
  }
}

function explain(code: string | undefined): string {
  if (code === 'ENOENT') return 'There is no such folder.'
  if (code === 'ENOTDIR') return 'This is a file, not a folder.'
  if (code === 'EACCES' || code === 'EPERM') return 'You may not look into this folder.'
  return `This folder can't be read (${code ?? 'unknown error'}).`
}

function renderPicker(
  options: FolderPickerOptions,
  folder: string,
  showHidden: boolean,
  listed: Listed,
): string {
  const link = (target: string, hidden = showHidden) =>
    escapeHtml(`/?${new URLSearchParams({ folder: target, ...(hidden && { hidden: '1' }) })}`)
  const kept = showHidden ? '<input type="hidden" name="hidden" value="1">' : ''
  const row = (name: string, index: number) => {
    const target = path.join(folder, name)
    const label = escapeHtml(name)
    const box = options.allowMultiple
      ? `<input type="checkbox" name="picked" value="${escapeHtml(target)}" aria-label="Pick ${label}">`
      : ''
    return `<li>${box}<a href="${link(target)}"${index === 0 ? ' autofocus' : ''}>${label}</a></li>`
  }
  const content =
    'error' in listed
      ? `<p class="empty error" role="alert">${escapeHtml(listed.error)}</p>`
      : listed.names.map(row).join('') || '<li class="empty">No folders in here.</li>'
  const from = escapeHtml(folder)
  return `<main class="picker"><h1>${escapeHtml(options.title)}</h1>
<form class="row" action="/">${kept}<input type="hidden" name="from" value="${from}">
<a class="button" data-up href="${link(path.dirname(folder))}" title="Alt+Up">Up</a>
<a class="button" href="${link(homedir())}">Home</a>
<input class="grow" type="text" name="folder" value="${from}" aria-label="Folder" spellcheck="false">
<button>Go</button></form>
<form class="choose" action="/choose">${kept}<input type="hidden" name="folder" value="${from}">
<ul aria-label="Folders">${content}</ul>
<div class="row"><a class="button" href="${link(folder, !showHidden)}">${showHidden ? 'Hide' : 'Show'} hidden folders</a>
<span class="grow"></span><a class="button" href="/cancel">Cancel</a>
<button class="main"${'error' in listed ? ' disabled' : ''}>${escapeHtml(options.confirmLabel ?? 'Choose this folder')}</button></div>
</form></main>`
}
