/*
 * Answers each request of the folder picker's page: it works out which folder the query means,
 * makes a new one if a name came along, lists the subfolders and either returns the choice or
 * draws the next page. No state is kept between requests, so the folder shown, the hidden-folders
 * setting and a typed name all travel in links and form fields. Failures of the file system become
 * sentences on the page instead of errors, which would end the dialog.
 */
import { mkdir, readdir, realpath, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { visibleSigns } from '../../shared/visible-signs.ts'
import type { FolderPickerOptions } from '../api.ts'
import type { DialogStep } from './dialog-window.ts'
import { escapeHtml } from './html.ts'

/** Looks at folders and answers one. All that it changes is that it makes a folder when asked to. */
export async function folderPickerStep(
  options: FolderPickerOptions,
  url: URL,
): Promise<DialogStep<string[]>> {
  const query = url.searchParams
  const start = options.defaultPath ?? homedir()
  // Typed text is read relative to the folder that was on show: "src" with a `from` of "/home/ada"
  // gives "/home/ada/src". An empty field falls back to the start folder, hence `||` and not `??`.
  const parent = resolveTyped(query.get('folder') || start, query.get('from') ?? start)
  // A new folder is made first, also when it was named and chosen in one go.
  const name = (query.get('name') ?? '').trim()
  // Empty both when no name was given and when the folder was made, so `isNew` below has to test
  // the name as well.
  const refusal = name && (await makeFolder(parent, name))
  const isNew = name !== '' && refusal === ''
  const shown = isNew ? join(parent, name) : parent
  const showHidden = query.has('hidden')
  // The listing comes before the choice is answered, because it also proves that the folder exists
  // and can be read.
  const listed = await listFolders(shown, showHidden)

  // After a refused name or a failed listing, "/choose" draws the page again with the reason
  // instead of answering.
  if (url.pathname === '/choose' && !refusal && !('error' in listed)) {
    return { answer: [shown] }
  }
  // A folder that can't be resolved, such as a missing one, counts as its own real path, so the
  // page shows no note about a link.
  const real = await realpath(shown).catch(() => shown)
  // The name's field is emptied once the folder is made, but keeps a refused name so that it can
  // be corrected.
  const view = { folder: shown, real, showHidden, listed, isNew, refusal, name: isNew ? '' : name }
  return { title: options.title, body: renderPicker(options, view) }
}

/** Empty when the folder is there now, else why it can't be. */
async function makeFolder(parent: string, name: string): Promise<string> {
  // "a/b" has the base name "b" and is refused, as is "a/". The names "." and ".." equal their own
  // base names, so they need tests of their own.
  if (basename(name) !== name || name === '.' || name === '..') {
    return "A folder's name can't hold slashes."
  }
  try {
    // A folder that was there already is simply opened.
    await mkdir(join(parent, name), { recursive: true })
    return ''
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    // With `recursive` an existing folder raises no error, so this code means that something else
    // has the name.
    if (code === 'EEXIST') return 'There is a file of that name.'
    if (code === 'EACCES' || code === 'EPERM' || code === 'EROFS') {
      return 'You may not make folders in here.'
    }
    return `The folder can't be made (${code ?? 'unknown error'}).`
  }
}

function resolveTyped(text: string, from: string): string {
  // "~/work" becomes "work" in the home folder. "~ada" doesn't match and is resolved like any
  // other relative name.
  if (text === '~' || /^~[\\/]/.test(text)) return join(homedir(), text.slice(1))
  return resolve(from, text)
}

type Listed = { names: string[] } | { error: string }

/**
 * Never rejects for a folder that can't be read: the reason comes back in place of the names, and
 * the page shows it.
 */
async function listFolders(folder: string, showHidden: boolean): Promise<Listed> {
  try {
    const entries = await readdir(folder, { withFileTypes: true })
    const areFolders = await Promise.all(
      entries.map(async (entry) => {
        if (!showHidden && entry.name.startsWith('.')) return false
        // An entry describes the link itself and not what it leads to, so only links need the
        // extra `stat`. A broken link is left out and doesn't fail the whole listing.
        if (!entry.isSymbolicLink()) return entry.isDirectory()
        return stat(join(folder, entry.name)).then(
          (target) => target.isDirectory(),
          () => false,
        )
      }),
    )
    // `Promise.all` keeps the order of the entries, so the same index fits both arrays.
    const names = entries.filter((_, index) => areFolders[index]).map(({ name }) => name)
    // Numbers inside names are compared by value: "part2" comes before "part10".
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

interface PickerView {
  folder: string
  /** Its path without links. Shown, since any folder can pass for another by a link. */
  real: string
  showHidden: boolean
  listed: Listed
  /** The operator has just made the folder that is shown. */
  isNew: boolean
  /** A new folder that could not be made, and why. */
  name: string
  refusal: string
}

function renderPicker(options: FolderPickerOptions, view: PickerView): string {
  const { folder, showHidden, listed, isNew } = view
  // Links keep the hidden-folders setting unless told otherwise; only the button that toggles it
  // passes the opposite. Spreading `false` adds no parameter.
  const link = (target: string, hidden = showHidden) =>
    escapeHtml(`/?${new URLSearchParams({ folder: target, ...(hidden && { hidden: '1' }) })}`)
  // A form sends only its own fields, so each of the two forms needs the setting as a hidden
  // input.
  const kept = showHidden ? '<input type="hidden" name="hidden" value="1">' : ''
  const row = (name: string, index: number) => {
    // The first row takes the focus, so the arrow keys and Enter work at once. After a refusal the
    // focus belongs to the name's field.
    const focus = index === 0 && !view.refusal ? ' autofocus' : ''
    // Only the label goes through `visibleSigns`. The link carries the name as it is, or it would
    // lead to another path.
    return `<li><a href="${link(join(folder, name))}"${focus}>${escapeHtml(visibleSigns(name))}</a></li>`
  }
  const content =
    'error' in listed
      ? `<p class="empty error" role="alert">${escapeHtml(listed.error)}</p>`
      : listed.names.map(row).join('') || '<li class="empty">No folders in here.</li>'
  // This value is sent back as a path, so it is escaped for the markup but otherwise unchanged.
  const from = escapeHtml(folder)
  const whereLinksLead =
    view.real === folder
      ? ''
      : `<p class="detail">A link leads to ${escapeHtml(visibleSigns(view.real))}</p>`
  // Disables the new name, "Create folder" and the choice when the listing failed. The upper form
  // stays usable, so the operator can go elsewhere.
  const unusable = 'error' in listed ? ' disabled' : ''
  // The upper form moves to a typed path, the lower one chooses or makes a folder. The name is
  // `required` for "Create folder", so the main button needs `formnovalidate` to choose a folder
  // without naming a new one. At the root, "Up" leads to the root again, since `dirname` returns
  // it unchanged.
  return `<main class="picker"><h1>${escapeHtml(options.title)}</h1>
<form class="row" action="/">${kept}<input type="hidden" name="from" value="${from}">
<a class="button" data-up href="${link(dirname(folder))}" title="Alt+Up">Up</a>
<a class="button" href="${link(homedir())}">Home</a>
<input class="grow" type="text" name="folder" value="${from}" aria-label="Folder" spellcheck="false">
<button>Go</button></form>${whereLinksLead}
<form class="choose" action="/choose">${kept}<input type="hidden" name="folder" value="${from}">
<ul aria-label="Folders">${content}</ul>
${newFolderRow(view, unusable)}
<div class="row"><a class="button" href="${link(folder, !showHidden)}">${showHidden ? 'Hide' : 'Show'} hidden folders</a>
<span class="grow"></span><a class="button" href="/cancel">Cancel</a>
<button class="main" formnovalidate${unusable}${isNew ? ' autofocus' : ''}>${escapeHtml(options.confirmLabel ?? 'Choose this folder')}</button></div>
</form></main>`
}

/** Enter in the name's field makes the folder, since it presses the first button of its form. */
function newFolderRow({ name, refusal }: PickerView, unusable: string): string {
  const why = refusal && `<p class="error" role="alert">${escapeHtml(refusal)}</p>`
  // `formaction` sends this button to "/" and not to the form's "/choose", so the new folder is
  // shown and not yet answered.
  return `${why}<div class="row"><input class="grow" type="text" name="name" required value="${escapeHtml(name)}" placeholder="Name of a new folder" aria-label="Name of a new folder" spellcheck="false"${unusable}${refusal ? ' autofocus' : ''}>
<button formaction="/"${unusable}>Create folder</button></div>`
}
