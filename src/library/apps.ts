/*
 * Carries out what can be done with a finished app: open it, hand its files over, rename it, put
 * it online or take it offline, delete it. The work on the stored build is left to a module that
 * is loaded when first needed. `apps` serves the Library's screen and tells the outcome in
 * notices. The exported functions get the words of a chat instead; those that hand something over
 * post a message there and answer with an empty string, or else with the reason why not.
 */
import { isOnlyHere } from '#builder/delivery/only-here'
import { chatOf } from '#builder/finished/same-app'
import { hasProject } from '#builder/plan/requirements'
import { createBeside, switchChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { blobRegistry, trackBlob } from '#files/blobs'
import { downloadBlob } from '#files/downloads'
import { copyText } from '#kit/clipboard'
import { promptSheet176 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { type LibrarySays, librarySays } from '#library/says'
import type { At } from '#library/what-can-be-done'
import { dayWord } from '#memory/record-list'
import { safeHref } from '#render/links'
import type { ShelfRecord } from '#rules/builds/build-shelf'
import { fileNameOf } from '#rules/builds/names'
import { literal } from '#rules/language/literal'

const builder = () => import('#builder/finished/finished-builds')
const tell = (text: string) => void notify20('action', text)

/**
 * The worker's address goes before the node's. Callers take the empty string as "not online".
 */
export const pageOf = ({ workerUrl, nodeUrl }: ShelfRecord): string => safeHref(workerUrl || nodeUrl) ?? ''

/** The Library itself speaks English, as every screen does. */
const screenWords = librarySays('')

export const dayOf = (at: number, { tongue }: LibrarySays): string =>
  tongue === 'en' ? dayWord(at) : new Intl.DateTimeFormat(tongue, { dateStyle: 'medium' }).format(at)

/** Shows it running, in the chat where it can be changed. One whose chat is gone gets a new one. */
async function open(id: string): Promise<void> {
  const record = state.jobShelf20.find((one) => one.id === id)
  const { filesOf } = await builder()
  // May be replaced below by a new chat, which is then the one switched to.
  let chat = chatOf(id)
  // Its chat is gone, has gone on to another app, or has undone this one.
  if (record && !hasProject(chat)) {
    // Fetched before a chat is made, so that a build without files leaves no empty chat behind. If
    // its page is still online, that is opened instead.
    const found = await filesOf(record)
    const page = pageOf(record)
    if (!found) return page ? void window.open(page, '_blank', 'noopener,noreferrer') : tell(screenWords('gone'))
    chat ??= state.chats[createBeside(record.name)]!
    await bringBack(record, chat, screenWords)
  }
  if (!chat) return tell(screenWords('gone'))
  late.closeSettings76?.()
  switchChat(chat.id)
  // Looked up after the build was brought back, as that adds a message to the chat.
  const isPage = chat.messages.findLast(({ buildDone }) => buildDone)?.isPage
  if (isPage) await late.openCanvas20?.(chat, undefined, 'page')
}

/** Makes a build that of this chat again, and says so there. The answer is why it can't be done. */
export async function bringBack(record: ShelfRecord, chat: Chat, words: LibrarySays): Promise<string> {
  // Either a word for why it was refused, or the files and the fields for the message.
  const taken = await (await builder()).takeUp(record, chat)
  if (taken === 'running') return words('running')
  if (taken === 'gone') return words('gone')
  hand(
    chat,
    words('back', { name: literal(record.name || words('unnamed')), files: taken.files, day: dayOf(record.at, words) }),
    taken.handed,
  )
  return ''
}

/** Its archive, in the chat where it was asked for. The answer is what has gone wrong. */
export async function handAgain(
  record: ShelfRecord,
  chat: Chat,
  words: LibrarySays,
  said: string = '',
): Promise<string> {
  const found = await (await builder()).filesOf(record)
  if (!found) return words('gone')
  const { handedOver } = await import('#builder/delivery/finish')
  // Left out, so that this message doesn't count as a finished build: `open` looks for the latest
  // one that has the mark.
  const { buildDone: _, ...handed } = await handedOver(found, record.zipName || `${record.name}.zip`)
  // Without an archive nothing is posted, and the reason goes back to the caller.
  if (!handed.zipBlobUrl) return words('notPacked', { name: literal(record.name) })
  const count = Object.keys(found.files ?? {}).length
  hand(chat, said || words('again', { name: literal(record.name), files: count, day: dayOf(record.at, words) }), handed)
  return ''
}

/** In characters. The chat keeps the page. */
const longestPage = 500_000

/** The file for whoever can't open its link: the page itself, which needs no unpacking, or else the archive. */
export async function passOn(record: ShelfRecord, chat: Chat, words: LibrarySays, said: string): Promise<string> {
  const found = await (await builder()).filesOf(record)
  const { onlyPageOf } = await import('#builder/delivery/single-page')
  const page = found && onlyPageOf(found)
  // Also the way for a build whose files are gone: `handAgain` looks for them once more and
  // answers with the reason.
  if (!page || page.length > longestPage) return handAgain(record, chat, words, said)
  const { boundAsOnline } = await import('#builder/delivery/page-reach')
  // It goes by the chat that the app belongs to, which may be another than the one where the file
  // is asked for.
  const text = (await boundAsOnline(chatOf(record.id), found))(page, 'index.html')
  const name = `${fileNameOf(record.name) || 'index'}.html`
  const blob = new Blob([text], { type: 'text/html' })
  // The text goes into the message besides the blob, which is why the length is limited above.
  hand(chat, said, {
    fileBlobUrl: trackBlob(URL.createObjectURL(blob), blob),
    fileName: name,
    fileSize: blob.size,
    textArtifact159: { ext: 'html', name, text },
  })
  return ''
}

function hand(chat: Chat, content: string, fields: Partial<Message>): void {
  // The order of the spread matters: the fields may replace the time and the content, but never
  // the role.
  appendChatMessage20(chat, { content, ts: Date.now(), ...fields, role: 'assistant' }, 'app')
  // Set before saving, so that the new time is stored too.
  chat.updated = Date.now()
  save(chat)
}

async function download(record: ShelfRecord): Promise<void> {
  const found = await (await builder()).filesOf(record)
  if (!found) return tell(screenWords('gone'))
  const { handedOver } = await import('#builder/delivery/finish')
  const { zipBlobUrl = '', zipName = 'app.zip' } = await handedOver(found, record.zipName || `${record.name}.zip`)
  const blob = blobRegistry.get(zipBlobUrl)
  // Without a blob no download is tried. Both failures end in the same notice.
  if (!blob || !(await downloadBlob(blob, zipName)).ok) tell('It could not be packed just now. Please try once more.')
}

async function rename(record: ShelfRecord): Promise<void> {
  const name = await promptSheet176('Rename', {
    initial: record.name,
    confirmLabel: 'Rename',
    requireNonEmpty: true,
    maxlength: 200,
  })
  if (name && !(await (await builder()).renameBuild(record, name))) tell(screenWords('stillOldName').trim())
}

/** Also when it is there already: the page is then brought up to date. */
export async function putOnline(record: ShelfRecord, words: LibrarySays = screenWords): Promise<string> {
  // Either a word for why nothing was tried, or a record with the addresses and, failing those, a
  // status and a note.
  const hosted = await (await builder()).publishBuild(record)
  if (hosted === 'gone') return words('gone')
  if (hosted === 'running') return words('isBuilt')
  const page = hosted.workerUrl || hosted.nodeUrl
  // An address that leads only to this computer is given all the same, with a sentence below that
  // says so.
  if (page) return isOnlyHere(page) ? `${page}\n\n${words('onlyHere')}` : `${words('online')}\n${page}`
  if (hosted.status === 'no-html') return words('noPage')
  // Picks the wording: the note "no-room", for example, leads to `nowhere.full`, and an unknown
  // note to `nowhere.failed`.
  const why = hosted.note === 'too-large-both' ? 'large' : hosted.note === 'no-room' ? 'full' : 'failed'
  const { hostedLines75 } = await import('#builder/delivery/hosted-page')
  const line = hostedLines75(hosted)[0] ?? 'It could not be put online just now. Please try once more.'
  return words(`nowhere.${why}`, { line })
}

const left = (waiting: readonly string[]) => screenWords('left', { addresses: waiting.join(', ') })

export const apps: At = {
  open,
  // False stands for a deed that can't be done now. Online and offline exclude each other: with an
  // address there is only offline, without one online needs a page among the files, such as
  // index.html or about.HTM.
  deeds(id) {
    const record = state.jobShelf20.find((one) => one.id === id)
    const page = record && pageOf(record)
    if (!record) return {}
    // Where copying fails, the link is shown.
    return {
      link: Boolean(page) && (async () => tell((await copyText(page)) ? 'Link copied.' : `The link is ${page}`)),
      download: () => download(record),
      rename: () => rename(record),
      online:
        !page && record.files.some((path) => /\.html?$/i.test(path)) && (async () => tell(await putOnline(record))),
      offline:
        Boolean(page) &&
        (async () => {
          // Addresses that could not be cleared yet are named to the user, instead of saying that
          // nobody can open it.
          const waiting = await (await builder()).unpublish(record)
          tell(waiting.length > 0 ? left(waiting) : 'Nobody can open it online any more. The app itself is kept.')
        }),
    }
  },
  async remove(id) {
    const { deleteBuild, wayBackTo } = await builder()
    const record = state.jobShelf20.find((one) => one.id === id)
    // Asked for before the deletion, while the record is still at hand. Without a record there is
    // no way back, and the answer is null.
    const goBack = record ? wayBackTo(record) : null
    const waiting = await deleteBuild(id)
    if (waiting.length > 0) tell(left(waiting))
    return goBack
  },
}
