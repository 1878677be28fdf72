/*
 * Serves requests about a project that came as an archive, and hands over or converts whichever
 * project the chat is about. Paths have two forms: inside the archive they begin with its root
 * folder, while requests and replies leave it out, so root is added before the archive is touched
 * and cut off before anything is told. handZip and convertProject first ask projectAtHand whether
 * a build is meant, and otherwise reopen the archive before they look for it. Both return true on
 * success and a line for the user if not.
 */
import { handedOver } from '#builder/delivery/finish'
import { buildZipName, zipFailLine75 } from '#builder/delivery/zip'
import { cannotMove, type FileAsk, movedLine, serveFiles } from '#builder/finished/files-on-request'
import { projectAtHand } from '#builder/finished/project-at-hand'
import { rootOf, zipListReply40, zipPseudoJob40 } from '#builder/finished/zip-list'
import { isBuilding } from '#builder/job/lock'
import {
  begin,
  convertLangOf75,
  freshBuildJob33,
  type Language,
  seedConvertBuild,
} from '#builder/plan/builds-with-plan'
import { conversionOf, nameOf } from '#builder/plan/other-language'
import { builderSays } from '#builder/says'
import { lastSaid } from '#chats/messages/latest-answer'
import { postAssistant20 } from '#chats/post'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { sanitizeZipName } from '#files/archives/archive-name'
import { changeZip, nameOfChange, reopenArchive, sentArchive, versionsOf } from '#files/archives/change-zip'
import type { ZipWorkspace } from '#files/archives/zip'
import { latestZipWorkspace } from '#files/archives/zip-in-chat'
import { trackBlob } from '#files/blobs'
import { fileEditDeliver51 } from '#files/changes/change-file'
import { atDesk } from '#files/desk/call'
import { mimeForName } from '#files/downloads'
import { afterMove } from '#rules/builds/moved-file'
import { isSafePath } from '#rules/builds/project-paths'
import { boldName } from '#rules/language/literal'
import { fuzzyFileCands100 } from '#rules/language/spelling'
import { begunLarge } from '#rules/text'

const bold = (paths: readonly string[]) => paths.map(boldName).join(', ')

/** Answers from the files of an archive, and without a model. */
export async function serveZipAsk(chat: Chat, found: { key: string; ws: ZipWorkspace }, ask: FileAsk): Promise<void> {
  await tellOf(chat, found, ask)
  // Works on the newest answer, so tellOf must have finished posting; otherwise an earlier message
  // would get the mark.
  const told = lastSaid(chat)
  if (!told) return
  told.ofArchive = true
  save(chat)
}

async function tellOf(chat: Chat, { key, ws }: { key: string; ws: ZipWorkspace }, ask: FileAsk): Promise<void> {
  const words = builderSays(chat)
  const root = rootOf(ws)
  // Members listed in others get an empty text here. Their names can be found in the job, but
  // their content can't be served from it.
  const job = zipPseudoJob40(ws)
  const { type, path, want, others = [], candidates = [] } = ask
  const tell = async (line: string, fields?: Partial<Message>) => {
    await postAssistant20(chat, line, fields)
  }
  if (type === 'inventory') return tell(zipListReply40(ws, words))
  // A name that is only nearly right deletes nothing.
  if (!path || type === 'delete-fuzzy100') {
    // The suggestions come from the nearly right path itself, then from the candidates of the
    // request, and last from a spelling search over the files.
    const near = path ? [path] : candidates.length > 0 ? candidates : fuzzyFileCands100(want, Object.keys(job.files!))
    const hint = near.length > 0 && words('file.ifMeant', { names: bold(near) })
    return tell([words('file.noSuch', { name: bold([want]) }), hint].filter(Boolean).join(' '))
  }
  if (type === 'delete') {
    const gone = [path, ...others]
    // A null in place of a text asks for the removal of that member.
    const blob = await changeZip(key, new Map(gone.map((one) => [root + one, null])))
    if (!blob) return tell(words('file.notRemoved', { names: bold(gone) }))
    const line = words('file.removed', { names: bold(gone), count: gone.length })
    await fileEditDeliver51(chat, { blob, name: ws.name, line, zipStep: { key, what: nameOfChange(gone) } })
  } else if (type === 'rename') {
    const to = root + (ask.to ?? '')
    // Both lists are searched, or a file could be moved onto a member that has no text, such as an
    // image.
    const hindrance = cannotMove(
      words,
      ask.to ?? '',
      (one) => ws.files.has(root + one) || ws.others.includes(root + one),
    )
    if (hindrance) return tell(hindrance)
    // The others go in with empty texts so that afterMove knows their paths too.
    const all = new Map([...ws.files, ...ws.others.map((other) => [other, ''] as const)])
    const led = afterMove(all, root + path, to)
    const blob = await changeZip(key, led, new Map([[root + path, to]]))
    if (!blob) return tell(words('file.notRenamed', { name: bold([path]) }))
    // Names what changed along with the moved file. If led holds shop/b.py and shop/main.py, the
    // root is shop/ and the new name is b.py, main.py is left to tell of.
    const others = Array.from(led.keys(), (one) => one.slice(root.length)).filter((one) => one !== ask.to)
    const line = movedLine(words, path, ask.to ?? '', others)
    await fileEditDeliver51(chat, { blob, name: ws.name, line, zipStep: { key, what: path } })
  } else if (type !== 'exists' && ws.others.includes(root + path)) {
    // The bytes are taken from the archive itself, as the job has just an empty text for this
    // member. A question whether it exists needs no bytes and goes to serveFiles.
    const bytes = await atDesk('unpackMember', [ws.blob, root + path])
    if (!bytes) return tell(words('file.notUnpacked', { name: bold([path]) }))
    // For a file at the top, lastIndexOf gives -1, so the slice begins at 0 and keeps the whole
    // name.
    const name = path.slice(path.lastIndexOf('/') + 1)
    const blob = new Blob([bytes], { type: mimeForName(name) })
    const fileBlobUrl = trackBlob(URL.createObjectURL(blob), blob)
    await tell(words('file.here', { name: bold([path]) }), { fileBlobUrl, fileName: name, fileSize: blob.size })
  } else await serveFiles(chat, job, ask)
}

/** Hands the project over as it is now, under a name of the user's own where there is one. */
export async function handZip(chat: Chat, wanted: string): Promise<string | true> {
  const name = sanitizeZipName(wanted)
  if (projectAtHand(chat) === 'build') {
    const job = chat.buildJob!
    if (name) chat.buildZipName = name
    // What remains of the result becomes the fields of the message; buildDone is kept out of it.
    const { buildDone: _, ...handed } = await handedOver(job, buildZipName(chat, job))
    if (!handed.zipBlobUrl) return zipFailLine75(job)
    await postAssistant20(chat, builderSays(chat)('file.here', { name: bold([handed.zipName ?? '']) }), handed)
    return true
  }
  await reopenArchive(chat)
  const { key = '', ws } = latestZipWorkspace(chat) ?? {}
  if (!ws) return builderSays(chat)('stage.zipGone')
  // Written to the workspace itself, so the new name outlasts this reply.
  ws.name = name || ws.name
  await fileEditDeliver51(chat, {
    blob: ws.blob,
    name: ws.name,
    line: builderSays(chat)('file.hereNow', { name: bold([ws.name]) }),
    zipStep: { key, what: '' },
  })
  return true
}

/** Turns the project that a chat speaks of into another language. True when it has begun, else why it has not. */
export async function convertProject(chat: Chat, wanted: string): Promise<string | true> {
  const language = convertLangOf75(wanted)
  if (!language) return builderSays(chat)('stage.convertsTo')
  if (isBuilding(chat)) return builderSays(chat)('stage.buildRuns')
  if (projectAtHand(chat) === 'build') {
    seedConvertBuild(chat, chat.buildJob!, language)
    return true
  }
  await reopenArchive(chat)
  const found = latestZipWorkspace(chat)
  if (!found) return builderSays(chat)('stage.zipGone')
  const order = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  // An empty string means that the build has begun, and becomes true here; a reason passes through
  // as it is.
  return seedZipBuild(chat, found, order, language) || true
}

/**
 * Counted in characters of text, for one file and for the sum.
 */
const mostKept = { file: 45_000, all: 600_000 }

/**
 * Turns a project that came as an archive into another language. It goes out in the same archive: what is no code is not
 * even unpacked. Says why it doesn't begin.
 */
export function seedZipBuild(
  chat: Chat,
  { key, ws }: { key: string; ws: ZipWorkspace },
  order: string,
  language: Language,
): string {
  const files = [...ws.files]
  const { manifest, seedFiles, gone, skipped } = conversionOf(files, language, order, builderSays(chat))
  if (manifest.length === 0) return builderSays(chat)('file.noCode', { language: nameOf(language) })
  const sent = sentArchive(chat, key)
  // The build is based on the newest version of the archive that was sent, so earlier changes made
  // in this chat aren't lost.
  const id = (sent && versionsOf(chat, sent).at(-1)?.id) ?? ''
  const left = new Set(gone)
  let total = 0
  // So many of the others as the build can hold: they can be looked at, and asked about.
  const kept = files.filter(([path, text]) => {
    if (left.has(path) || !isSafePath(path) || text.length > mostKept.file) return false
    // Added before the comparison, so the file that goes over the limit counts as well. With files
    // of 40,000 each, fifteen reach 600,000 and are kept; the sixteenth makes 640,000, and from
    // then on even a tiny file is left out.
    total += text.length
    return total <= mostKept.all
  })
  // "my_shop-app.zip" becomes "my shop app".
  const name = ws.name
    .replace(/\.zip$/i, '')
    .replace(/[_-]+/g, ' ')
    .trim()
  // The files that the conversion replaces are missing from files but present in undoBefore20,
  // with no limit on size, so that going back can restore them.
  const job = freshBuildJob33({
    projectName: begunLarge(name) || 'Project',
    specText20: `Convert ${ws.name} to ${nameOf(language)}`,
    zipSeed: true,
    zipBase: { id, without: gone },
    files: Object.fromEntries(kept),
    undoBefore20: Object.fromEntries([...kept, ...files.filter(([path]) => left.has(path))]),
    ...{ manifest, seedFiles, zipSkipped75: skipped, convertLang: language },
  })
  const line = `Converting ${ws.name} to ${nameOf(language)} — ${manifest.length} files from the ZIP itself, the others stay as they are.`
  // Passes on the reason if begin gives one, and otherwise the empty string that convertProject
  // reads as begun.
  return begin(chat, job, '🔁', line) ?? ''
}
