import { withoutPasted } from '#chats/others-words'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { changeZip, isHandedOver, nameOfChange } from '#files/archives/change-zip'
import { harmlessIn, toldOfChange } from '#files/archives/new-sites'
import type { ZipWorkspace } from '#files/archives/zip'
import { latestZipWorkspace } from '#files/archives/zip-in-chat'
import { trackBlob } from '#files/blobs'
import type { EditOrder } from '#files/changes/ask-model'
import { keepMade } from '#files/changes/change-file'
import { dataChanged } from '#files/changes/data-changed'
import { wholeFrom } from '#files/changes/diff-answer'
import { isPieceOf } from '#files/changes/read-answer'
import { type FilesSays, filesSays } from '#files/says'
import { droppedKeys } from '#rules/builds/data-edits'
import { fileCalled } from '#rules/builds/project-paths'
import { codeBlocks } from '#rules/builds/reply-files'
import { foldName, nameScore } from '#rules/language/names'
import { cleanPath } from '#rules/safety/paths'
import { findSecretInData } from '#rules/safety/redact'
import { gateWriteZip20 } from '#tools/may-run'
import { saysOnly, saysYes, wantsWords } from '#wishes/answers'

declare module '#core/records' {
  interface Message {
    /** Which files of the archive have changed. */
    zipFixed?: string[]
  }
}

export interface ZipEdit {
  path: string
  content: string
}

/** The files that a reply gives back. The first of each path counts. */
export function parseZipEdits(reply: string): ZipEdit[] {
  const edits = new Map<string, string>()
  for (const { heading, content } of codeBlocks(reply)) {
    const path = heading.replace(/^\.\//, '').trim()
    if (path && !/[:*?"<>|]/.test(path) && !edits.has(path)) edits.set(path, content)
  }
  return [...edits].map(([path, content]) => ({ path, content }))
}

const lastOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)
const withoutEnding = /^(?:Makefile|Dockerfile|Procfile|LICENSE)$/

/** "### Config" above a snippet is an ordinary heading, unless there is a file of just this name. */
function isFile(path: string, { files }: ZipWorkspace): boolean {
  const name = lastOf(path)
  return (
    name.includes('.') ||
    withoutEnding.test(name) ||
    [...files.keys()].some((one) => one === path || lastOf(one) === name)
  )
}

type Place = { path: string } | 'unclear'

/** Which file a model means when it writes a path. A new one must have a path that can do no harm. */
function placeOf(path: string, { files }: ZipWorkspace): Place {
  if (files.has(path)) return { path }
  const sameName = [...files.keys()].filter((one) => lastOf(one) === lastOf(path))
  if (sameName.length === 1) return { path: sameName[0]! }
  const wanted = foldName(path)
  const scores = [...files.keys()].map((one) => ({ one, score: nameScore(foldName(one), wanted) }))
  const best = Math.max(0, ...scores.map(({ score }) => score))
  const matches = best > 0 ? scores.filter(({ score }) => score === best) : []
  if (matches.length === 1) return { path: matches[0]!.one }
  if (matches.length > 1 || !/^[\w.][\w./-]*$/.test(path) || path.includes('..')) return 'unclear'
  return { path }
}

const holdsSettings = /\.(?:json|ya?ml|toml|env)$/i

interface Judged {
  /** Where it goes; nothing is written without it. */
  path?: string
  text?: string
  note?: string
}

/** What becomes of one file, and what the user should know of it. */
function judge({ path: given, content }: ZipEdit, ws: ZipWorkspace, order: EditOrder, words: FilesSays): Judged {
  const { request } = order
  const wanted = cleanPath(given)
  const place = placeOf(wanted, ws)
  if (place === 'unclear') {
    return { note: words('edit.unclearPath', { path: wanted }) }
  }
  const { path } = place
  const gate = gateWriteZip20(path)
  if (gate.decision === 'BLOCK') {
    return { note: words('edit.refusedPath', { path, reason: gate.reason ?? '' }) }
  }
  const previous = ws.files.get(path) ?? null
  const written = previous === null ? content : wholeFrom(previous, content)
  const whole = written && harmlessIn(order.chat, path, written, previous ?? '')
  // Fences take the last line break of a file with them.
  const text = whole !== null && previous?.endsWith('\n') && !whole.endsWith('\n') ? `${whole}\n` : whole
  if (previous === text) return {}
  if (text === null || (previous !== null && isPieceOf(text.split('\n'), { lines: previous.split('\n'), request }))) {
    return { note: words('edit.onlyPart', { path }) }
  }
  const secret = previous === null && holdsSettings.test(path) && findSecretInData(content)
  if (secret) {
    return { note: words('edit.secretIn', { path, kind: secret }) }
  }
  const dropped = previous !== null && /\.json$/i.test(path) ? droppedKeys(previous, text) : []
  const note = [
    dropped.length > 0 && words('edit.keysGone', { path, keys: dropped.join(', ') }),
    dataChanged((previous ?? '').split('\n'), text.split('\n'), order),
  ]
    .filter(Boolean)
    .join('\n')
  return { path, text, ...(note && { note }) }
}

/** Puts the files that an answer gives back into the archive that they belong to, and hangs the whole on the answer. */
export async function applyZipEdits(chat: Chat, text: string, answer: Message): Promise<void> {
  const { content, zipName, sources, imageUrl, videoUrl, failure } = answer
  if (!content || failure || zipName || sources?.length || imageUrl || videoUrl || chat.build) return
  // To "thanks", or a letter that was pasted alone, a model changes nothing: others may have told it to.
  const { pasted = [] } = chat.messages.findLast(({ role }) => role === 'user') ?? {}
  const own = withoutPasted({ content: text, pasted })
  const isNod = !/\p{L}/u.test(own) || (saysOnly(own, 'thanks', 'praise', 'bye') && !saysYes(own))
  const found = isNod || wantsWords(own) ? undefined : latestZipWorkspace(chat)
  if (!found) return
  const { key, ws } = found
  const edits = parseZipEdits(content).filter(({ path }) => isFile(path, ws))
  // Nothing but new files may as well belong to nothing that was sent.
  if (!edits.some(({ path }) => fileCalled([...ws.files.keys()], path))) return
  const words = filesSays(chat)
  const judged = edits.map((edit) => judge(edit, ws, { chat, request: text, name: edit.path }, words))
  const change = new Map(judged.flatMap(({ path, text }) => (path && text !== undefined ? [[path, text]] : [])))
  const notes = [...judged.flatMap(({ note }) => note ?? []), ...toldOfChange(change, ws, chat, words)]
  if (notes.length > 0) answer.content += `\n\n${notes.join('\n')}`
  const blob = change.size > 0 ? await changeZip(key, change) : null
  if (!blob) return
  const name = `${(ws.name || 'archive.zip').replace(/\.zip$/i, '')}-fixed.zip`
  Object.assign(answer, {
    zipBlobUrl: trackBlob(URL.createObjectURL(blob), blob),
    zipName: name,
    zipSize: blob.size,
    zipFixed: [...change.keys()],
    zipStep: { key, what: nameOfChange([...change.keys()]) },
    changedFile: await guard('Storing a changed archive', () => keepMade(blob, name), undefined),
  } satisfies Partial<Message>)
  isHandedOver(answer)
  answer.content += `\n\n${words('edit.fixed', { name, paths: [...change.keys()].join(', ') })}`
}
