import { cutText } from '../../shared/cut-text.ts'

const DESCRIPTION_LENGTH = 260

/** The plain texts of a document's front matter, by their names. */
export function parseSkillFrontmatter(markdown: string): Map<string, string> {
  const fields = new Map<string, string>()
  const end = markdown.startsWith('---\n') ? markdown.indexOf('\n---', 4) : -1
  if (end < 0) return fields
  const lines = markdown.slice(4, end).split(/\r?\n/)
  for (const [index, line] of lines.entries()) {
    const [, key, value] = /^([\w-]+):\s*(.*)$/.exec(line) ?? []
    if (!key || value === undefined) continue
    const isBlock = /^[>|][+-]?\s*$/.test(value)
    fields.set(key, isBlock ? blockBelow(lines, index) : withoutQuotes(value).trim())
  }
  return fields
}

/** A text that goes on over indented lines. */
function blockBelow(lines: string[], index: number): string {
  const rest = lines.slice(index + 1)
  const end = rest.findIndex((line) => /^\S/.test(line))
  return inOneLine(rest.slice(0, end < 0 ? rest.length : end).join(' '))
}

function withoutQuotes(value: string): string {
  return value.replace(/^["']/, '').replace(/["']$/, '')
}

function inOneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

export function skillTitleFromMarkdown(markdown: string, fallback: string): string {
  const heading = /^#[^\S\n]+(.*)$/m.exec(markdown)?.[1]?.trim()
  return parseSkillFrontmatter(markdown).get('name') || heading || fallback
}

/** Without a description of its own, a skill is described by its first paragraph. */
export function skillDescriptionFromMarkdown(markdown: string): string {
  const described = parseSkillFrontmatter(markdown).get('description')
  if (described) return described
  const body = markdown.replace(/^---[\s\S]*?\n---\s*/, '').replace(/^#[^\S\n].*$/m, '')
  const [paragraph = ''] = body.trim().split(/\n{2,}/)
  return cutText(inOneLine(paragraph), DESCRIPTION_LENGTH)
}
