import { listOf } from '#rules/record'
import { textOf } from '#rules/text'

const mostFiles = 9

/** Offers a skill to a model: where its files lie, and some of them by name, the main one first. */
export function skillsInjectionBlock(
  name: string,
  directory: string,
  files: unknown,
  main?: string,
): { text: string; sampled: string[] } {
  const names = listOf(files).map(textOf).filter(Boolean)
  const others = names.filter((file) => file !== main).slice(0, mostFiles)
  const sampled = main ? [main, ...others] : others
  const lines = sampled.map((file) => `- ${file}`).join('\n')
  return {
    text: `Skill: ${textOf(name)}\nDirectory: ${textOf(directory)}\nFiles:\n${lines}\n(Read the main file first; pull in supporting files only as needed.)`,
    sampled,
  }
}

export interface CustomCommand {
  description: string
  /** All that stands in the head of the document, by its names. */
  frontmatter: Record<string, string>
  body: string
  /** The names of the places to be filled in, in their order, also where one comes twice. */
  args: string[]
  valid: boolean
}

const head = /^---[^\S\n]*\n(?:(.*?)\n)?---[^\S\n]*\n?/s
const field = /^([\w-]+):\s*(.*)$/
const placeholder = /\{\{\s*(\w+)\s*\}\}/g

/** A command that a user has written as a document: what it is for, and a text with `{{places}}` to fill in. */
export function parseCustomCommand(document: unknown): CustomCommand {
  const text = textOf(document).replaceAll('\r\n', '\n')
  const [opening = '', fields = ''] = head.exec(text) ?? []
  const found = fields.split('\n').flatMap((line): [string, string][] => {
    const [, key, value = ''] = field.exec(line.trim()) ?? []
    return key === undefined ? [] : [[key, value.trim().replace(/^["']/, '').replace(/["']$/, '')]]
  })
  const frontmatter: Record<string, string> = Object.fromEntries(found)
  const body = text.slice(opening.length)
  const description = (Object.hasOwn(frontmatter, 'description') && frontmatter.description) || ''
  return {
    description,
    frontmatter,
    body: body.trim(),
    args: Array.from(body.matchAll(placeholder), ([, name]) => name!),
    valid: description.trim() !== '',
  }
}

/** The name stands nowhere in it: the caller keeps documents by their names. */
export function formatCustomCommand(_name: string, description: string, body: string, args?: unknown): string {
  const places = listOf(args).map((name) => `{{${textOf(name)}}}`)
  const document = `---\ndescription: ${textOf(description)}\n---\n${textOf(body)}`
  return places.length > 0 ? `${document}\n\n${places.join(' ')}` : document
}
