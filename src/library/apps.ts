import { createBeside, switchChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { blobRegistry } from '#files/blobs'
import { downloadBlob } from '#files/downloads'
import { copyText } from '#kit/clipboard'
import { promptSheet176 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import type { At } from '#library/deeds'
import { dayWord } from '#memory/record-list'
import { safeHref } from '#render/links'
import type { ShelfRecord } from '#rules/builds/build-shelf'

const builder = () => import('#builder/shelf')
const tell = (text: string) => void notify20('action', text)

export const pageOf = ({ workerUrl, nodeUrl }: ShelfRecord): string => safeHref(workerUrl || nodeUrl) ?? ''
const liveChat = (id: string) => Object.values(state.chats).find(({ buildJob }) => buildJob?.jobId20 === id)

export const gone = 'That build is on the shelf but its files are no longer saved here.'

/** Shows it running, in the chat where it can be changed. One whose chat is gone gets a new one. */
async function open(id: string): Promise<void> {
  const record = state.jobShelf20.find((one) => one.id === id)
  let chat = liveChat(id)
  if (!chat && record) {
    const found = await (await builder()).filesOf(record)
    const page = pageOf(record)
    if (!found) return page ? void window.open(page, '_blank', 'noopener,noreferrer') : tell(gone)
    chat = state.chats[createBeside(record.name)]!
    await bringBack(record, chat)
  }
  if (!chat) return tell(gone)
  late.closeSettings76?.()
  switchChat(chat.id)
  const isPage = chat.messages.findLast(({ buildDone }) => buildDone)?.isPage
  if (isPage) await late.openCanvas20?.(chat, undefined, 'page')
}

/** Makes a build that of this chat again, and says so there. The answer is why it can't be done. */
export async function bringBack(record: ShelfRecord, chat: Chat): Promise<string> {
  const taken = await (await builder()).takeUp(record, chat)
  if (taken === 'running') return 'That chat has a build running — wait for it to finish first.'
  if (taken === 'gone') return gone
  hand(chat, `Brought back "${record.name || 'the build'}" — ${from(taken.files, record)}`, taken.handed)
  return ''
}

const from = (files: number, { at }: ShelfRecord) => `${files} file${files === 1 ? '' : 's'} from ${dayWord(at)}.`

/** Its archive, in the chat where it was asked for. */
export async function handAgain(record: ShelfRecord, chat: Chat): Promise<string> {
  const found = await (await builder()).filesOf(record)
  if (!found) return gone
  const { handedOver } = await import('#builder/delivery/finish')
  const { buildDone: _, ...handed } = await handedOver(found, record.zipName || `${record.name}.zip`)
  if (!handed.zipBlobUrl) return `I could not rebuild the ZIP for "${record.name}" just now — try again.`
  hand(chat, `Here is "${record.name}" again — ${from(Object.keys(found.files ?? {}).length, record)}`, handed)
  return ''
}

function hand(chat: Chat, content: string, fields: Partial<Message>): void {
  appendChatMessage20(chat, { role: 'assistant', content, ts: Date.now(), ...fields })
  chat.updated = Date.now()
  save(chat)
}

async function download(record: ShelfRecord): Promise<void> {
  const found = await (await builder()).filesOf(record)
  if (!found) return tell(gone)
  const { handedOver } = await import('#builder/delivery/finish')
  const { zipBlobUrl = '', zipName = 'app.zip' } = await handedOver(found, record.zipName || `${record.name}.zip`)
  const blob = blobRegistry.get(zipBlobUrl)
  if (!blob || !(await downloadBlob(blob, zipName)).ok) tell('It could not be packed just now. Please try once more.')
}

async function rename(record: ShelfRecord): Promise<void> {
  const name = await promptSheet176('Rename', {
    initial: record.name,
    confirmLabel: 'Rename',
    requireNonEmpty: true,
    maxlength: 200,
  })
  if (name && !(await (await builder()).renameBuild(record, name))) tell(stillOldName.trim())
}

export const stillOldName = ' The online copy still shows the old name — I could not reach it to rename it there.'

/** Also when it is there already: the page is then brought up to date. */
export async function putOnline(record: ShelfRecord): Promise<string> {
  const hosted = await (await builder()).publishBuild(record)
  if (hosted === 'gone') return gone
  if (hosted === 'running') return 'It is still being built, and goes online when it is done.'
  const page = hosted.workerUrl || hosted.nodeUrl
  if (page) return `It is online, and whoever has this link can open it:\n${page}`
  if (hosted.status === 'no-html') return 'There is no page in it that could be put online.'
  const { hostedLines75 } = await import('#builder/delivery/hosted-page')
  return hostedLines75(hosted)[0] ?? 'It could not be put online just now. Please try once more.'
}

/** Behind "The online links are gone": what can't be said yet. */
export const left = (waiting: readonly string[]): string =>
  `I could not take this offline yet and will keep trying: ${waiting.join(', ')}.`

export const apps: At = {
  open,
  deeds(id) {
    const record = state.jobShelf20.find((one) => one.id === id)
    const page = record && pageOf(record)
    if (!record) return {}
    return {
      link: Boolean(page) && (async () => tell((await copyText(page)) ? 'Link copied.' : `The link is ${page}`)),
      download: () => download(record),
      rename: () => rename(record),
      online:
        !page && record.files.some((path) => /\.html?$/i.test(path)) && (async () => tell(await putOnline(record))),
      offline:
        Boolean(page) &&
        (async () => {
          const waiting = await (await builder()).unpublish(record)
          tell(waiting.length > 0 ? left(waiting) : 'Nobody can open it online any more. The app itself is kept.')
        }),
    }
  },
  async remove(id) {
    const { deleteBuild, wayBackTo } = await builder()
    const record = state.jobShelf20.find((one) => one.id === id)
    const goBack = record ? wayBackTo(record) : null
    const waiting = await deleteBuild(id)
    if (waiting.length > 0) tell(left(waiting))
    return goBack
  },
}
