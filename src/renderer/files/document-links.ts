type DocumentLink =
  { kind: 'web'; url: string } | { kind: 'heading'; slug: string } | { kind: 'file'; path: string }

/** What a link or an image of a document in `folder` leads to. */
export function documentLink(href: string, folder: string): DocumentLink {
  if (href.startsWith('#')) return { kind: 'heading', slug: decoded(href.slice(1)) }
  // One letter before the colon is a Windows drive.
  if (/^(?:[a-z][a-z0-9+.-]+:|\/\/)/i.test(href)) return { kind: 'web', url: href }
  return { kind: 'file', path: joined(folder, decoded(href.replace(/[?#].*$/s, ''))) }
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

function joined(folder: string, path: string): string {
  if (/^(?:[/\\]|[a-z]:)/i.test(path)) return path
  const separator = folder.includes('/') ? '/' : '\\'
  const parts = folder.split(separator)
  for (const part of path.split('/')) {
    if (part === '..') parts.pop()
    else if (part !== '.' && part !== '') parts.push(part)
  }
  return parts.join(separator)
}

/** The name a heading has in links to it. */
export function headingSlug(heading: string): string {
  const kept = heading.toLowerCase().replace(/[^\p{L}\p{N}\s_-]/gu, '')
  return kept.trim().replace(/\s/g, '-')
}
