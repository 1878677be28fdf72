/*
 * Reads and writes Notion pages, databases and comments. Whatever names a page may be a bare id or
 * a link, and idIn takes the id out of it before a path is built. Reading turns Notion's typed
 * properties and blocks into plain text; writing goes the other way, cutting text into paragraph
 * blocks and pieces of a size that Notion accepts. Changes to pages answer with the same short
 * record of title, id and link.
 */
import type { notion as leg } from '#connectors/operations/notion'
import { isRecord, recordOf } from '#rules/record'
import { type Api, afterChange, at, Refused, type Service } from '../service'
import { asRecords, atMost, rowsOf } from '../values'

export const notion: Service<typeof leg> = {
  base: 'https://api.notion.com/v1',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}`, 'Notion-Version': '2022-06-28' }),
  probe: (api) => api.get(at`/users/me`),
  ops: {
    async search(api, { query, limit }) {
      const found = await api.post(at`/search`, { query: query ?? '', page_size: atMost(limit) })
      return asRecords(recordOf(found).results, (one) => ({
        Title: titleOf(one),
        Kind: one.object,
        ID: one.id,
        Link: one.url,
      }))
    },
    async getPage(api, { id }) {
      const page = recordOf(await api.get(at`/pages/${idIn(id)}`))
      // The blocks are fetched by the id in Notion's answer, after the page itself.
      return `${titleOf(page)}\n${page.url}\n\n${await textIn(api, page.id)}`.trim()
    },
    async queryDatabase(api, { id, limit }) {
      const found = recordOf(await api.post(at`/databases/${idIn(id)}/query`, { page_size: atMost(limit) }))
      return asRecords(found.results, (page) => {
        // The title field is taken out, as it already stands under Title. The first field with a
        // value goes before the ID and the rest after it: Status "Open" and Due "2026-05-01" give
        // Title, Status, ID, Due.
        const { [titleName(page)]: _, ...others } = fieldTexts(page)
        const [first, ...rest] = Object.entries(others).filter(([, value]) => value)
        return {
          Title: titleOf(page),
          ...(first && { [first[0]]: first[1] }),
          ID: page.id,
          ...Object.fromEntries(rest),
        }
      })
    },
    async listComments(api, { id }) {
      const found = recordOf(await api.get(at`/comments`, { block_id: idIn(id) }))
      return asRecords(found.results, (comment) => ({ Comment: plain(comment.rich_text), When: comment.created_time }))
    },
    async createPage(api, { parent, title, text }) {
      const id = idIn(parent)
      // A parent may be a database or a page and its id doesn't tell which, so it is asked for as
      // a database first. The new page's parent must be named by the right kind.
      const isDatabase = await api.get(at`/databases/${id}`).then(
        () => true,
        // To its own question Notion says so in either way where the id is a page's.
        (error) => {
          // These codes are taken to mean "not a database". Others, such as a token that doesn't
          // work, are thrown on, and no page is created.
          if (error instanceof Refused && /not_found|refused|request/.test(error.code)) return false
          throw error
        },
      )
      return brief(
        await api.post(at`/pages`, {
          parent: isDatabase ? { database_id: id } : { page_id: id },
          properties: named(title),
          children: paragraphs(text),
        }),
      )
    },
    async appendText(api, { id, text }) {
      // Built before the request, so a text that is too long is refused with nothing appended.
      const children = paragraphs(text)
      await api.patch(at`/blocks/${idIn(id)}/children`, { children })
      return brief(await afterChange(api.get(at`/pages/${idIn(id)}`)))
    },
    renamePage: async (api, { id, title }) =>
      brief(await api.patch(at`/pages/${idIn(id)}`, { properties: named(title) })),
    async addComment(api, { id, text }) {
      const comment = await api.post(at`/comments`, { parent: { page_id: idIn(id) }, rich_text: written(text) })
      return { id: recordOf(comment).id, text: plain(recordOf(comment).rich_text) }
    },
  },
}

/** Also of a link, at whose end it stands. */
function idIn(value: unknown): string {
  // Query and fragment are cut off first, because the id has to stand at the very end. "Plan-"
  // followed by 32 hex digits and "?v=1" gives just the digits; the form with dashes is taken as
  // well.
  const [id] =
    String(value)
      .replace(/[?#].*$/s, '')
      .match(/[\da-f]{32}$|[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i) ?? []
  if (!id) throw new Refused('invalid_request', { missing: 'id' })
  return id
}

function brief(page: unknown): object {
  const { id, url } = recordOf(page)
  return { title: titleOf(recordOf(page)), id, url }
}

const plain = (parts: unknown) =>
  rowsOf(parts)
    .map(({ plain_text }) => plain_text ?? '')
    .join('')

/** Notion takes no more than this in one piece, and no more than a hundred blocks at once. */
const longestPiece = 2000
const mostBlocks = 100

function written(text: unknown): object[] {
  // [^] also matches line breaks, which a dot would not. A text of 4500 characters gives pieces of
  // 2000, 2000 and 500, and an empty one gives none.
  const pieces = String(text ?? '').match(new RegExp(`[^]{1,${longestPiece}}`, 'g')) ?? []
  return pieces.map((content) => ({ type: 'text', text: { content } }))
}

function paragraphs(text: unknown): object[] {
  // Each line becomes a block, and blank lines are dropped.
  const lines = String(text ?? '')
    .split(/\n+/)
    .filter((line) => line.trim())
  // Refused as a whole, not sent in several requests, so a page never ends up with half of the
  // text.
  if (lines.length > mostBlocks) throw new Refused('request_too_large')
  return lines.map((line) => ({ object: 'block', type: 'paragraph', paragraph: { rich_text: written(line) } }))
}

/** By its id, which is the same whatever people call the field. */
const named = (title: unknown) => ({ title: { title: written(title) } })

/**
 * People can rename the title field, so it is found by its type. Empty where there is none.
 */
function titleName(page: Record<string, unknown>): string {
  const fields = Object.entries(recordOf(page.properties))
  return fields.find(([, field]) => recordOf(field).type === 'title')?.[0] ?? ''
}

function titleOf(page: Record<string, unknown>): string {
  const field = recordOf(recordOf(page.properties)[titleName(page)])
  // A database carries its title directly, a page in its title field. The first one that isn't
  // empty wins.
  return plain(page.title) || plain(field.title) || 'Untitled'
}

function fieldTexts(page: Record<string, unknown>): Record<string, string> {
  const fields = Object.entries(recordOf(page.properties))
  return Object.fromEntries(fields.map(([name, field]) => [name, fieldText(recordOf(field))]))
}

/** A field holds its value under the name of its type, in many forms. */
function fieldText(field: Record<string, unknown>): string {
  // A select such as { type: 'select', select: { name: 'Open' } } gives "Open".
  const value = field[String(field.type)]
  if (Array.isArray(value))
    return value
      .map((one) => one?.plain_text ?? one?.name ?? '')
      .filter(Boolean)
      .join(', ')
  // Plain values end here: null becomes empty, while 0 and false stay readable as text.
  if (!isRecord(value)) return String(value ?? '')
  // A date gives its start. A value with neither name nor start may be typed itself, as a
  // formula's is, so it is read once more: { type: 'number', number: 3 } gives "3".
  return String(value.name ?? value.start ?? fieldText(value))
}

/**
 * Types that aren't listed here get no mark. Numbered items get a dash, since each block is turned
 * into text without knowing its place.
 */
const marks: Readonly<Record<string, string>> = {
  heading_1: '# ',
  heading_2: '## ',
  heading_3: '### ',
  bulleted_list_item: '- ',
  numbered_list_item: '- ',
  to_do: '- ',
  quote: '> ',
}

/**
 * Up to 500 blocks are read, at a hundred a request.
 */
const mostPages = 5

/** Without what is folded into its blocks. */
async function textIn(api: Api, id: unknown): Promise<string> {
  const lines: string[] = []
  let next: unknown
  // The first round has no cursor yet, so it is let through by its number; later ones need the
  // cursor from the answer before.
  for (let page = 0; page < mostPages && (next || page === 0); page += 1) {
    const query = { page_size: mostBlocks, start_cursor: next }
    const { results, next_cursor } = recordOf(await api.get(at`/blocks/${id}/children`, query))
    lines.push(...rowsOf(results).map(lineOf))
    next = next_cursor
  }
  // A cursor left over means that there is more, and adds the closing note. Without one the last
  // entry isn't a string and is filtered out, while empty lines stay.
  return [...lines, next && '(The page goes on.)'].filter((line) => typeof line === 'string').join('\n')
}

function lineOf(block: Record<string, unknown>): string {
  const type = String(block.type)
  // A block keeps its content under the name of its type. Those without rich text may have a
  // title, which is shown in its place.
  const { rich_text, title, checked } = recordOf(block[type])
  return `${marks[type] ?? ''}${checked ? '✓ ' : ''}${plain(rich_text) || (title ?? '')}`
}
