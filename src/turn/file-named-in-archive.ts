/*
 * Finds the archive member that a question names and returns its text, framed for the prompt.
 * hitsOf gathers candidates from the user's earlier messages, and memberNamed settles on one or
 * returns a note asking which is meant. The text is then sought in the open workspace, in the
 * archive itself and in what was stored on attaching, in that order, so that later edits win over
 * older copies. An empty string means that there is nothing to add.
 */
import type { SentFile } from '#chats/messages/message-fields'
import type { Chat } from '#core/records'
import { documentInArchive } from '#files/archives/one-document'
import { readZipEntry, zipBlobs, zipWorkspaces } from '#files/archives/zip'
import { passagesFor, untrustedText20 } from '#files/for-model'
import { isFileNamedIn } from '#files/name-and-size-asked'
import { fileStore20 } from '#files/store'
import { nameInPrompt } from '#rules/safety/paths'

interface Hit {
  path: string
  archive: SentFile
}

/** One file of an archive that was sent before and is named now: all of it, as it is by now. */
export async function memberNamed(chat: Chat, question: string, room: number): Promise<string> {
  const hits = hitsOf(chat, question)
  // Hits on "src/main.ts" and "lib/main.ts" are told apart when the question spells out one whole
  // path. If several paths are spelled out, only those are offered for choice.
  const exact = hits.filter(({ path }) => question.toLowerCase().includes(path.toLowerCase()))
  const hit = hits.length === 1 ? hits[0] : exact.length === 1 ? exact[0] : undefined
  if (!hit) return hits.length > 0 ? askWhich(exact.length > 1 ? exact : hits) : ''
  const { path, archive } = hit
  const key = archive.zipKey ?? ''
  const place = `${nameInPrompt(path)} from ${nameInPrompt(archive.name)}`
  const show = async (text: string, state: string) =>
    `[File ${place} — ${state}]\n${untrustedText20(await passagesFor(text, question, room), path)}`
  const workspace = zipWorkspaces.get(key)
  const current = workspace?.files.get(path)
  // Compared with undefined, because an emptied file is "" and is still the current version.
  if (workspace && current !== undefined) {
    const fixes = workspace.edited.has(path) ? ', includes fixes made earlier in this chat' : ''
    return show(current, `current workspace version${fixes}`)
  }
  const { attachmentId20: id } = archive
  // The archive is taken from memory where it can be, and the store is asked only when the
  // attachment has an id.
  const blob = workspace?.blob ?? zipBlobs.get(key) ?? (id ? await fileStore20.fileOf(id) : null)
  // The second reader is tried only when the first gives null or undefined. An empty text ends
  // here too, and then falls through to the stored copy.
  const text = blob && ((await readZipEntry(blob, path)) ?? (await documentInArchive(blob, path)))
  if (text) return show(text, 'read in full on request')
  const stored = await storedMember(archive, path)
  if (stored) return show(stored, 'as it was attached')
  // With the archive at hand but the member unreadable nothing is said, since the note claims that
  // the archive is gone.
  return blob ? '' : goneNote(path, archive.name)
}

/** After a reload the archive itself is gone, but not what was read from it. */
async function storedMember({ attachmentId20: id }: SentFile, path: string): Promise<string> {
  const whole = (id && (await fileStore20.get(id))?.text) || ''
  // Has to match the heading in the stored text to the letter, the path passed through
  // nameInPrompt included. The member runs from there to the next such heading, or to the end if
  // it is the last.
  const mark = `[Project File: ${nameInPrompt(path)}]\n`
  const start = whole.indexOf(mark)
  if (start < 0) return ''
  const end = whole.indexOf('\n\n[Project File: ', start)
  return whole.slice(start + mark.length, end < 0 ? undefined : end)
}

function goneNote(path: string, archive: string): string {
  return `[System note: the user asks about ${nameInPrompt(path)} from ${nameInPrompt(archive)}. The archive is no longer in memory, because the page was loaded again. Say plainly that it has to be attached again to read that file in full, and do not invent its contents.]`
}

/** The newest archive first. A name that is a part of nearly every sentence names nothing. */
function hitsOf({ messages }: Chat, asked: string): Hit[] {
  const sent = messages.filter(({ role }) => role === 'user').reverse()
  const archives = sent.flatMap(({ files = [] }) => files.filter(({ zipManifest }) => zipManifest))
  return archives.flatMap((archive) =>
    pathsOf(archive).flatMap((path) => {
      // For a path without a slash lastIndexOf gives -1, so the slice starts at 0 and keeps the
      // whole name.
      const base = path.slice(path.lastIndexOf('/') + 1)
      return base.length > 2 && isFileNamedIn(asked, path) ? { path, archive } : []
    }),
  )
}

/** As it is by now, where it is open. */
function pathsOf({ zipKey = '', zipManifest = [] }: SentFile): string[] {
  const ws = zipWorkspaces.get(zipKey)
  return ws ? [...ws.files.keys(), ...ws.others] : zipManifest.map(({ name }) => name)
}

/**
 * Keeps the question short when a common name matches many members; hits past this number are not
 * listed.
 */
const mostNamed = 20

function askWhich(hits: readonly Hit[]): string {
  const named = hits
    .slice(0, mostNamed)
    .map(({ path, archive }) => `${nameInPrompt(path)} (from ${nameInPrompt(archive.name)})`)
  return `[System note: the user may mean any of these files: ${named.join('; ')}. Ask which one is meant. Do not pick one, and do not invent its contents.]`
}
