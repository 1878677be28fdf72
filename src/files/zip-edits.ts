import type { Chat, Message } from '#core/records'
import { trackBlob } from '#files/blobs'
import { atDesk } from '#files/desk/call'
import { isPieceOf } from '#files/edit-answer'
import { untrustedText20 } from '#files/for-model'
import { fileStore20 } from '#files/store'
import { extractZipWorkspace, mutateZipFile60, type ZipWorkspace, zipBlobs, zipWorkspaces } from '#files/zip'
import { latestZipWorkspace } from '#files/zip-in-chat'
import { createUndoStack, droppedKeys, popUndo, pushUndo, type UndoStack } from '#rules/builds/data-edits'
import { codeBlocks } from '#rules/builds/reply-files'
import { foldName, nameScore } from '#rules/language/names'
import { cleanPath, nameInPrompt } from '#rules/safety/paths'
import { findSecretInData } from '#rules/safety/redact'
import { gateWriteZip20 } from '#tools/gate'

declare module '#files/zip' {
  interface ZipWorkspace {
    /** What each file said before it was changed; null for one that is new. */
    undo20?: UndoStack<{ path: string; prev: string | null }>
  }
}
declare module '#core/records' {
  interface Message {
    /** Which files of the archive have changed. */
    zipFixed?: string[]
  }
}

const intent = /\b(?:fix|fixes|fixed|edits?|changes?|changed|updates?|modify|patch|correct|repair|rewrite)\b/i
const otherIntent =
  /änder|korrigier|reparier|ersetz|verbesser|cambia|corrig|arregl|modifi|répar|remplac|sostitui|исправ|измени|почини|замени|[修改换換]|変更|直して|修正|고쳐|수정|바꿔/i

export function zipEditIntent(text: string): boolean {
  return intent.test(text) || otherIntent.test(text)
}

const shown = { names: 8, text: 24_000, file: 8_000 }

/** What a model needs to change files of the archive: how to give them back, and the small ones whole. */
export function zipWorkspaceBlock(
  { name, files, truncated20, skippedBig20 }: ZipWorkspace,
  { room = shown.text, told = '' }: { room?: number; told?: string } = {},
): string {
  const missing = truncated20 + skippedBig20
  const list = [...files].slice(0, shown.names).map(([path, text]) => `${nameInPrompt(path)} (${text.length} chars)`)
  const more = files.size > shown.names ? ` …and ${files.size - shown.names} more` : ''
  const left = missing > 0 ? ` (${missing} further file(s) were not loaded — the workspace limit was reached)` : ''
  let budget = Math.min(room, shown.text)
  const whole: string[] = []
  for (const [path, text] of files) {
    // What the model has read already is not told twice.
    if (text.length > shown.file || text.length > budget || (text && told.includes(text))) continue
    budget -= text.length
    whole.push(`\n[File ${nameInPrompt(path)} — full contents]\n${untrustedText20(text, path)}`)
  }
  return `
[ZIP WORKSPACE: "${nameInPrompt(name)}" — ${files.size} editable text file(s) from the user's uploaded zip are held by the app${left}: ${list.join(', ')}${more}
The user may ask for these files to be fixed or edited. Only when the user asks to fix, edit or change a file: keep your explanation brief, and return each changed file in full under a header line "### <path>" followed by one fenced code block holding the complete new contents of that file. Use four backticks around a file that holds fences itself. Return only files that actually change. The app merges the returned files into the workspace and rebuilds the complete archive from the user's full archive, so every file you don't return stays exactly as uploaded. Never claim that a file changed unless you returned it in that form.]
${whole.join('\n')}
`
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

const longestUndo = 500_000
const holdsSettings = /\.(?:json|ya?ml|toml|env)$/i

/** Writes one file, and notes what the user should know of it. */
async function write(
  { path: given, content }: ZipEdit,
  ws: ZipWorkspace,
  request: string,
  notes: string[],
  applied: string[],
): Promise<void> {
  const wanted = cleanPath(given)
  const place = placeOf(wanted, ws)
  if (place === 'unclear') {
    notes.push(`I could not tell which file "${wanted}" meant, so I left it unchanged — tell me the exact file name.`)
    return
  }
  const { path } = place
  const gate = gateWriteZip20(path)
  if (gate.decision === 'BLOCK') {
    notes.push(`I did not write "${path}" — ${gate.reason || 'the safety gate refused it'}.`)
    return
  }
  const previous = ws.files.get(path) ?? null
  // Fences take the last line break of a file with them.
  const whole = previous?.endsWith('\n') && !content.endsWith('\n') ? `${content}\n` : content
  if (previous === whole) return
  if (previous !== null && isPieceOf(whole.split('\n'), { lines: previous.split('\n'), request })) {
    notes.push(`Only a part of "${path}" came back, so I left it unchanged — ask for the change in this file alone.`)
    return
  }
  const secret = previous === null && holdsSettings.test(path) && findSecretInData(content)
  if (secret) {
    notes.push(
      `I did not write "${path}" — it looked like it carried a ${secret} value, and I do not write secrets into files.`,
    )
    return
  }
  ws.undo20 ??= createUndoStack()
  const isLong = (previous?.length ?? 0) > longestUndo
  if (isLong) {
    notes.push(`The old contents of "${path}" were too large to keep a copy of, so that change cannot be undone.`)
  } else pushUndo(ws.undo20, `Edit ${path}`, { path, prev: previous }, Date.now())
  const dropped = previous !== null && /\.json$/i.test(path) ? droppedKeys(previous, whole) : []
  if (dropped.length > 0) notes.push(`Editing "${path}" dropped these keys: ${dropped.join(', ')}.`)
  if (await mutateZipFile60(ws, path, (files) => void files.set(path, whole))) {
    ws.edited.add(path)
    applied.push(path)
    return
  }
  if (!isLong) popUndo(ws.undo20)
  notes.push(
    `I couldn’t write "${path}" — the file-change queue was unavailable, so nothing was written. Say the word and I will try again.`,
  )
}

/** The archive with what has changed in it. All else is copied as it is. */
export async function rebuildFixedZip({ blob, edited, files }: ZipWorkspace): Promise<Blob | null> {
  const texts = [...edited].map((path): [string, string | null] => [path, files.get(path) ?? null])
  return atDesk('rezip', [blob, texts]).catch(() => null)
}

/** Puts the files that an answer gives back into the archive that they belong to, and hangs the whole on the answer. */
export async function applyZipEdits(chat: Chat, text: string, answer: Message): Promise<void> {
  const { content, zipName, sources, imageUrl, videoUrl, failure } = answer
  if (!content || failure || zipName || sources?.length || imageUrl || videoUrl || chat.build) return
  const found = zipEditIntent(text) ? latestZipWorkspace(chat) : undefined
  if (!found) return
  const { key, ws } = found
  const edits = parseZipEdits(content).filter(({ path }) => isFile(path, ws))
  const notes: string[] = []
  const applied: string[] = []
  for (const edit of edits) await write(edit, ws, text, notes, applied)
  if (notes.length > 0) answer.content += `\n\n${notes.join('\n')}`
  const blob = applied.length > 0 ? await rebuildFixedZip(ws) : null
  if (!blob) return
  ws.blob = blob
  const name = `${(ws.name || 'archive.zip').replace(/\.zip$/i, '')}-fixed.zip`
  Object.assign(answer, {
    zipBlobUrl: trackBlob(URL.createObjectURL(blob), blob),
    zipName: name,
    zipSize: blob.size,
    zipFixed: applied,
  })
  answer.content += `\n\n📦 **Fixed ZIP ready: ${name}** — updated: ${applied.join(', ')}. Every other file in the zip is exactly as you uploaded it.`
  await keepForLater(chat, key, blob)
}

function sentArchive({ messages }: Chat, key?: string) {
  const sent = messages.filter(({ role }) => role === 'user').flatMap(({ files = [] }) => files)
  return sent.findLast(({ zipKey }) => zipKey && (!key || zipKey === key))
}

/** After a reload the archive is there again with its changes. */
export async function keepForLater(chat: Chat, key: string, blob: Blob): Promise<void> {
  const id = sentArchive(chat, key)?.attachmentId20
  if (id) await fileStore20.keepFile(id, blob, !chat.ephemeral)
}

/** Opens the archive of the chat again, which a reload has closed. */
export async function reopenArchive(chat: Chat): Promise<void> {
  const { zipKey: key, attachmentId20: id, name = 'archive.zip' } = sentArchive(chat) ?? {}
  if (!key || !id || zipWorkspaces.has(key)) return
  const blob = await fileStore20.fileOf(id)
  if (!blob) return
  zipBlobs.set(key, blob)
  await extractZipWorkspace(new File([blob], name), key)
}
