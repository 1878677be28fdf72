import { randomUUID } from 'node:crypto'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { type Api, at, type Parameters, Refused } from './service'
import { answerIn, asList } from './values'

/** What Google's documents are to its Drive: no files, though they lie beside them. */
const native: Readonly<Record<string, string>> = {
  document: 'Google Docs',
  spreadsheet: 'Google Sheets',
  presentation: 'Google Slides',
}
const kindPrefix = 'application/vnd.google-apps.'

export const googleKind = (kind: 'document' | 'presentation' | 'form' | 'folder') => kindPrefix + kind
export const shownOfFile =
  'id,name,mimeType,size,modifiedTime,webViewLink,parents,trashed,ownedByMe,modifiedByMe,owners(displayName,emailAddress)'
/** Files that others share with a team lie in drives of their own. */
export const everywhere = { supportsAllDrives: true }
export const driveHost = 'www.googleapis.com'

/** What was sent as text, or as Base64 where the sender says so. */
export function bytesIn(content: unknown, encoding: unknown): Buffer {
  return Buffer.from(textOf(content), textOf(encoding).toLowerCase() === 'base64' ? 'base64' : 'utf8')
}

/** The id of a file, also out of the link to it that people copy. */
export function idIn(value: unknown): string {
  const text = textOf(value).trim()
  return /\/(?:d|folders)\/([\w-]+)/.exec(text)?.[1] ?? /[?&]id=([\w-]+)/.exec(text)?.[1] ?? text
}

/** Makes a file with its contents in one request: there is never an empty one when something goes wrong. */
export async function uploaded(api: Api, { name, content, encoding, mimeType, parents }: Parameters, as?: string) {
  const type = textOf(mimeType) || 'text/plain'
  const about = { name, mimeType: as ?? type, ...foldersIn(parents) }
  const boundary = randomUUID()
  const answer = await api.send(at`/files`, {
    method: 'POST',
    base: `https://${driveHost}/upload/drive/v3`,
    query: { uploadType: 'multipart', fields: shownOfFile, ...everywhere },
    headers: { 'Content-Type': `multipart/related; boundary=${boundary}` },
    body: Buffer.concat([
      Buffer.from(`--${boundary}\r\nContent-Type: application/json; charset=UTF-8\r\n\r\n${JSON.stringify(about)}\r\n`),
      Buffer.from(`--${boundary}\r\nContent-Type: ${type.replace(/[^\x20-\x7e]/g, '')}\r\n\r\n`),
      bytesIn(content, encoding),
      Buffer.from(`\r\n--${boundary}--`),
    ]),
  })
  return inSight(answerIn(answer))
}

export function foldersIn(parents: unknown): { parents?: string[] } {
  const folders = (asList(parents) ?? []).map(idIn)
  return folders.length > 0 ? { parents: folders } : {}
}

/** What was put into a folder that lies in the trash is there as well, where nobody looks for it. */
export function inSight(file: unknown): unknown {
  if (recordOf(file).trashed) throw new Refused('not_found')
  return file
}

/** Documents of Google's are read and changed where they live. As files they would lose what no file holds. */
export function mustBeFile({ mimeType, name, webViewLink }: Record<string, unknown>, replacing = false): void {
  const kind = textOf(mimeType)
  if (!kind.startsWith(kindPrefix)) return
  const app = native[kind.slice(kindPrefix.length)]
  if (replacing && app === native.spreadsheet) throw new Refused('sheet_guard')
  throw new Refused('google_native', { detail: `${textOf(name)}${app ? ` is in ${app}` : ''}: ${textOf(webViewLink)}` })
}

const terms = 'name|fullText|mimeType|modifiedTime|viewedByMeTime|createdTime|trashed|starred|sharedWithMe|visibility'
const driveForm = new RegExp(
  `(?:^|[\\s(])(?:(?:${terms})\\s*(?:[=<>]|!=|contains\\b)|'[^']*'\\s+in\\s+(?:parents|owners|writers|readers)\\b)`,
)

/** Drive's own form as it is, and plain words as a search for them. What lies in the trash is found only when asked for. */
export function driveQuery(asked: unknown): string {
  const text = textOf(asked).trim()
  const inForm = driveForm.test(text)
  const query = inForm ? text : `name contains ${quoted(text)} or fullText contains ${quoted(text)}`
  return /\btrashed\b/.test(inForm ? text.replace(/'(?:\\.|[^'\\])*'/g, '') : '')
    ? query
    : `(${query}) and trashed = false`
}

export const quoted = (text: string) => `'${text.replace(/[\\']/g, '\\$&')}'`
