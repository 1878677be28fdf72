import { zipListReply40 } from '#builder/finished/zip-list'
import { builderSays } from '#builder/says'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { latestZipWorkspace } from '#files/archives/zip-in-chat'
import { type Attachment, type FileNote, notesOf, pagesToShow, vxFileRead20 } from '#files/attachment'
import { areCalledAlike, saidWith } from '#files/changes/file-meant'
import { atDesk } from '#files/desk/call'
import {
  entriesOf,
  figuresOf,
  type KnownFile,
  lengthOf,
  type Told,
  untrustedText20,
  vxUserAttachmentBlock20,
  vxUserAttachmentEntry20,
} from '#files/for-model'
import { ingestAck40, inspectSummary73 } from '#files/tell-what-came'
import { stepsForFiles45 } from '#files/upload-steps'
import { pinnedModel76 } from '#models/catalogue'
import { learnRoom } from '#models/long-talks/learn-room'
import { roomForFiles } from '#models/long-talks/room-for-talk'
import { pickedModel76 } from '#models/picked-model'
import { nameSaid } from '#rules/language/literal'
import { imageHandleText } from '#rules/media/picture-handle'
import { nameInPrompt } from '#rules/safety/paths'
import type { AnsweringTurn, Compared, Outcome, TurnWithFiles } from '#talk/turn-record'
import { buildNote } from '#turn/build-note'
import { endWith } from '#turn/end-with-answer'
import { memberNamed } from '#turn/file-named-in-archive'

/** What the model is told of files: of those that came with the message, else of those that the question may be about. */
export async function fileContext(turn: AnsweringTurn): Promise<Outcome> {
  const { chat, text, readable, seen, generation } = turn
  const { pictures } = generation
  const sees = pictures !== undefined
  if (turn.answered) return 'next'
  if (isFilesAlone(turn)) return acknowledge(turn)
  if (readable.length > 0 || chat.fileTainted) await learnRoom(chat)
  const allRoom = roomForFiles(pinnedModel76() || pickedModel76(chat))
  turn.compared = await guard('Comparing two files', () => comparison(chat, readable, text, allRoom), null)
  const compared = turn.compared?.text ?? ''
  const room = allRoom - compared.length
  const now = await guard('Telling a model of the files', () => attachedNow(chat, readable, text, room, sees), nothing)
  // Pictures that the model sees need no words.
  const isNow = now.text !== '' || (sees && pictures.length > 0)
  const told = isNow
    ? now
    : await guard('Looking for earlier files', () => attachedBefore(chat, text, room, sees), nothing)
  const lost = readable.length > 0 ? await unreadBeside(turn) : ''
  // Our own words stand outside the frame, which calls all that is in it the user's files.
  const whole = [told.text, compared, lost, seen].filter(Boolean).join('\n\n')
  const framed = told.text.startsWith('[System note:') ? whole : vxUserAttachmentBlock20(whole)
  const notSeen = sees ? readable.filter((file) => pagesToShow(file).length === 0) : readable
  const note = unreadNote(notSeen)
  const isTalk = turn.plainChat && ['chat', 'question'].includes(turn.understanding?.intent ?? '')
  const build =
    readable.length > 0 || !isTalk ? '' : guard('Telling a model of a build', () => buildNote(text, chat), '')
  turn.fileContext = framed + note + build
  turn.filesFromBefore = !isNow && (told.text !== '' || build !== '')
  turn.cutFiles = told.cut ?? []
  turn.filesTold = told.files ?? []
  // Beside the question: the file itself stays where a model has read it before.
  const calculate = () => Promise.all((told.files ?? []).map((file) => figuresOf(file, text, room)))
  turn.figures = (await guard('Working out the sums of a table', calculate, [])).filter(Boolean).join('\n\n')
  turn.toolContext = [turn.toolContext, turn.figures].filter(Boolean).join('\n\n')
  turn.filesStay = told.isWhole && !lost && !note && !build
  return 'next'
}

/** Files that could not be sent along with the others: an answer must not pass over them in silence. */
async function unreadBeside({ message }: AnsweringTurn): Promise<string> {
  const notes = (message?.fileManifest20 ?? []).filter(({ error20 }) => error20)
  return (await Promise.all(notes.map((note) => vxUserAttachmentEntry20(note)))).join('\n\n')
}

const nothing: Told = { text: '', isWhole: false }

/** Files without a word: there is nothing to understand, and nobody guesses what is to be done with them. */
export function isFilesAlone({ chat, readable, failed, filesOnly }: TurnWithFiles): boolean {
  return filesOnly && !chat.build && readable.length + failed.length > 0
}

function acknowledge(turn: AnsweringTurn): Outcome {
  const { chat, answer, readable, failed } = turn
  chat.inspect73 = guard('Inspecting an upload', () => inspectSummary73(readable), chat.inspect73)
  answer.steps = stepsForFiles45(readable)
  const [only] = readable
  answer.stepsSummary =
    readable.length === 1 ? `Inspected ${nameSaid(only?.name ?? '')}` : `Inspected ${readable.length} files`
  return endWith(turn, ingestAck40(readable, failed, chat))
}

/** For an answer that came back as a mere greeting: what can be said of the files without a model. */
export function answerFromFiles({ chat, readable }: AnsweringTurn): string | undefined {
  const workspace = latestZipWorkspace(chat, readable)?.ws
  if (workspace) return zipListReply40(workspace, builderSays(chat))
  return readable.length > 0 ? ingestAck40(readable, [], chat) : undefined
}

/** "What is different in the new contract?": a model passes over a clause, also where it sees both in full. */
async function comparison(
  chat: Chat,
  readable: readonly Attachment[],
  question: string,
  room: number,
): Promise<Compared | null> {
  const known = [...chat.messages.flatMap(notesOf), ...readable].flatMap(
    ({ name, attachmentId20: id, contentLength20 }) =>
      id && contentLength20 ? { id, name, length: contentLength20 } : [],
  )
  const files = [...new Map(known.map((file) => [file.id, file])).values()]
  const [now, ...others] = files.toReversed()
  // Versions are about as long as each other.
  const versionsBefore = others.filter(({ length }) => Math.abs(length - now!.length) < now!.length / 2)
  // “Since the lease of 2025”
  const asked = wordsOf(question)
  const isNamed = ({ name }: { name: string }) =>
    wordsOf(name).some(
      (word) => asked.includes(word) && files.filter((one) => wordsOf(one.name).includes(word)).length === 1,
    )
  const old = versionsBefore.find(isNamed) ?? versionsBefore[0]
  if (!now || !old) return null
  const names = [old, now].map(({ name }) => nameInPrompt(name)) as [string, string]
  const [first, second] = names[0] === names[1] ? [`the older ${names[0]}`, `the newer ${names[1]}`] : names
  const versions = [
    { id: old.id, name: first },
    { id: now.id, name: second },
  ]
  const found = await atDesk('findDifferences', [versions, Math.floor(room / 3)])
  if (!found) return null
  const text = `[Where ${first} and ${second} differ — compared by the app line by line, from beginning to end]\n${untrustedText20(found.text, second)}`
  return { text, names: [old.name, now.name], changes: found.changes }
}

const wordsOf = (text: string): string[] => text.toLowerCase().match(/\p{L}{4,}|\d{4}/gu) ?? []

async function attachedNow(
  chat: Chat,
  files: readonly Attachment[],
  question: string,
  room: number,
  sees: boolean,
): Promise<Told> {
  const hasArchive = files.some(({ zipManifest }) => zipManifest)
  const member = hasArchive ? await memberNamed(chat, question, room) : ''
  // Who asks for one file of an archive gets it in full, instead of something from each.
  const isFound = member.startsWith('[File ')
  const others = isFound ? files.filter(({ zipManifest }) => !zipManifest) : files
  const told = await entriesOf(others.filter(isTold), question, isFound ? Math.max(0, room - member.length) : room)
  const marks = others.filter((file) => needsMark(file, sees)).map(markOf)
  const text = [isFound && member, told.text, ...marks].filter(Boolean).join('\n\n')
  const isAll = files.length > 0 && !isFound && marks.length === 0
  const now = { ...told, text, isWhole: isAll && told.isWhole }
  return isAll ? besideOthers(now, filesBefore(chat), question, room) : now
}

/** Each file once, as it is by now, the newest first. Two that have come under one name are two: one may be somebody else's. */
function filesBefore({ messages }: Chat): FileNote[] {
  const files: FileNote[] = []
  const changed = new Set<string>()
  for (const message of messages.toReversed()) {
    const isKnown = ({ name, attachmentId20: id }: FileNote) =>
      changed.has(name) || changed.has(id ?? '') || files.some((one) => one.name === name && one.attachmentId20 === id)
    const notes = notesOf(message).filter((note) => !isKnown(note))
    files.push(...notes.map((note) => ({ ...note, cameWith: saidWith(messages, message) })))
    if (message.changedFile) changed.add(message.changedFile.changedFrom ?? message.changedFile.name)
  }
  return files
}

/**
 * "Is this offer cheaper than the first one?" speaks of two files that came one after the other. As long as there is room
 * for all that the chat holds, all of it is told, in the order in which it came: then each question gets the same words,
 * which a model at home reads once.
 */
async function besideOthers(told: Told, known: readonly FileNote[], question: string, room: number): Promise<Told> {
  const own = told.files ?? []
  const others = known.filter(
    ({ attachmentId20: id, contentLength20 }) =>
      id && contentLength20 > 0 && !own.some(({ attachmentId20 }) => attachmentId20 === id),
  )
  const length = [...own, ...others].reduce((sum, file) => sum + lengthOf(file), 0)
  const isRoom = told.isWhole && length <= room
  // "My cv.txt" is one of two, and which one, only what was said with them tells.
  const beside = isRoom ? others : others.filter(isAlike(own))
  if (beside.length === 0) return told
  const placeOf = ({ attachmentId20: id }: KnownFile) => known.findIndex((file) => file.attachmentId20 === id)
  const all = [...own, ...beside].sort((one, other) => placeOf(other) - placeOf(one))
  const isAlone = (file: KnownFile) => all.filter(isAlike([file])).length === 1
  const apart = all.map((file) => ({ ...file, cameWith: isAlone(file) ? '' : (known[placeOf(file)]?.cameWith ?? '') }))
  const { text, ...more } = await entriesOf(apart, question, room)
  const alike = apart.filter(isAlike(own))
  return { ...more, text: [text, ...(told.marks ?? [])].join('\n\n'), files: alike }
}

const isAlike =
  (files: readonly KnownFile[]) =>
  ({ name }: KnownFile): boolean =>
    files.some((file) => areCalledAlike(file.name, name))

/** What a model neither sees nor reads it must at least know of, or it would make something up. */
function needsMark(file: Attachment, sees: boolean): boolean {
  const isSeen = sees && (hasPicture(file) || pagesToShow(file).length > 0)
  return !isSeen && (hasPicture(file) || !isTold(file))
}

/** There is something to say of it beyond its name. A message that runs again has only the ids of its texts. */
function isTold({ zipText, text, attachmentId20, status }: Attachment): boolean {
  return Boolean(zipText || text || attachmentId20) || status === 'unreadable'
}

const unseen = 'nothing here can look at it: say so when you are asked about it, and never guess what it shows'

const hasPicture = ({ dataUrl, videoFrames }: Pick<Attachment, 'dataUrl' | 'videoFrames'>) =>
  Boolean(dataUrl || videoFrames?.length)

const locked = 'since it needs a password: the user can attach it again and type that when the app asks for it'

function markOf(file: Attachment): string {
  const name = nameInPrompt(file.name) + handleOf(file)
  if (file.videoFrames?.length) return `[Attached video: ${name} — ${unseen}]`
  if (file.dataUrl) return `[Attached image: ${name} — ${unseen}]`
  if (file.audio) return `[Attached recording: ${name} — ${heardOf(file)}]`
  if (!file.pdfFailed) return `[Attached: ${name} — only its name is known. Never guess its contents]`
  const kind = kindNamed(file)
  const why = file.pdfPassword65 ? `, ${locked}` : ''
  return `[Attached ${kind}: ${name} — its text could not be extracted${why}. Never guess its contents]`
}

function heardOf({ audioFailed65, audioError117, audioTranscribing117 }: Attachment): string {
  if (audioTranscribing117) return 'it is still being transcribed, so what is said in it is not known yet'
  if (!audioFailed65) return 'nobody speaks in it'
  const why = audioError117 ? `. Tell the user why: ${audioError117}` : ''
  return `nobody could listen to it, so never guess what is said in it${why}`
}

/** The name of a picture's bytes, under which it may come up again. */
function handleOf({ attachmentId, width, height }: Attachment): string {
  return attachmentId?.startsWith('sha256:') && width && height
    ? ` ${imageHandleText(attachmentId, width, height)}`
    : ''
}

/** A file of an archive that is named, else the message of which a file is named, else the newest. */
async function attachedBefore(chat: Chat, question: string, room: number, sees: boolean): Promise<Told> {
  const member = await memberNamed(chat, question, room)
  const asked = question.toLowerCase()
  const messages = chat.messages.filter(({ role, changedFile }) => role === 'user' || changedFile).reverse()
  const isNamed = ({ name }: FileNote) => {
    const base = name.slice(name.lastIndexOf('/') + 1).toLowerCase()
    return base.length > 2 && asked.includes(base)
  }
  const named = messages.find((message) => notesOf(message).some(isNamed))
  // "My costs.csv" may be the one that came by itself, and not that of somebody's archive.
  const isBeside = member.startsWith('[File ') && named && notesOf(named).some((note) => isNamed(note) && !isZip(note))
  if (member && !isBeside) return { text: member, isWhole: false }
  for (const message of named ? [named, ...messages.filter((one) => one !== named)] : messages) {
    const found = await filesOf(message, question, room, sees)
    if (!found.text) continue
    const told = found.files ? await besideOthers(found, filesBefore(chat), question, room) : found
    return isBeside ? { ...told, text: `${told.text}\n\n${member}`, isWhole: false } : told
  }
  return nothing
}

const isZip = ({ name }: FileNote) => /\.zip$/i.test(name)

async function filesOf(message: Message, question: string, room: number, sees: boolean): Promise<Told> {
  const { fileText, files = [] } = message
  // What a picture shows stands in no text. A model that sees has it in the talk.
  const notes = notesOf(message).filter(
    ({ attachmentId20, type, error20 }) => attachmentId20 || error20 || !sees || !/^image\//i.test(type),
  )
  const told = await entriesOf(notes, question, room)
  const marks = sees || !told.text ? [] : files.filter(hasPicture).map(markOf)
  if (marks.length > 0) return { ...told, marks, text: [told.text, ...marks].join('\n\n'), isWhole: false }
  if (told.text || !fileText?.trim()) return told
  return { text: `[File attached earlier in this chat]\n${untrustedText20(fileText, 'file')}`, isWhole: true }
}

const kinds: [ending: RegExp, name: string][] = [
  [/\.docx$/i, 'Word document'],
  [/\.(?:xlsx?|ods)$/i, 'spreadsheet'],
  [/\.pptx?$/i, 'presentation'],
  [/\.(?:txt|md|log|csv|json)$/i, 'text file'],
]

const kindNamed = ({ name }: Attachment) => kinds.find(([ending]) => ending.test(name))?.[1] ?? 'PDF'

/** Outside the frame of the files, since these are our words. */
function unreadNote(files: readonly Attachment[]): string {
  if (files.length === 0 || files.some((file) => !file.pdfFailed || vxFileRead20(file))) return ''
  const found = new Set(files.map(kindNamed))
  const kind = found.size === 1 ? [...found][0] : 'file'
  const names = files.map(({ name }) => nameInPrompt(name)).join(', ')
  return `\n[System note: the attached ${kind} (${names}) could not be read, because its text could not be extracted. Do not guess its contents. Answer the question from what you can, and say plainly that the file could not be read.]\n`
}
