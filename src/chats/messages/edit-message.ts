import { messageKey } from '#chats/message'
import type { SentFile } from '#chats/messages/message-fields'
import { isPicture } from '#chats/messages/message-media'
import { copyOf, keepVersion, stopWork } from '#chats/messages/message-versions'
import { whenRowStands } from '#chats/messages/row-parts'
import { takeBackWork, timeOf } from '#chats/messages/take-back'
import { keptOf, markAs, ofOthersIn, unreadIn } from '#chats/others-words'
import { chatsSays } from '#chats/says'
import { broughtIn, isSendKey } from '#chats/writing/composer'
import { draftOf, editDraft, keepDraft } from '#chats/writing/composer-draft'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { runningGenerations } from '#core/running'
import { paintNow } from '#core/shows'
import { openChat } from '#core/state'
import { save } from '#core/storage'
import { isAnsweredElsewhere } from '#core/tabs'
import type { Attachment } from '#files/attachment'
import { vxReadErrorText20 } from '#files/read-errors'
import { icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { isComposing, onPress } from '#kit/page'
import { isQueued, rewordQueued } from '#relay/offline-queue'

/** What the message is to say and to carry from now on. Files that were picked here have not been sent yet. */
interface Edit {
  kept: SentFile[]
  added: Attachment[]
}

// Neither another chat nor a reload takes away what was being written.
whenRowStands((row, message, chat) => {
  const words = message.role === 'user' && messageKey(message) && draftOf(editDraft(chat, message))
  if (words) startEditMessage(row, message, words)
})

/** Opens a message of the user for writing, in its own place. It goes on with the `words` that were half written. */
export function startEditMessage(row: HTMLElement, message: Message, words?: string): void {
  const content = row.querySelector<HTMLElement>('.content')
  if (message.role !== 'user' || !content || row.querySelector('.edit-box')) return
  const edit: Edit = { kept: [...(message.files ?? [])], added: [] }
  const box = document.createElement('form')
  box.className = 'edit-box'
  paint(
    box,
    html`<textarea class="input" dir="auto" rows="1" aria-label="Your message">${words ?? message.content}</textarea><div class="edit-files"></div><div class="card-buttons"><button type="button" class="button quiet" data-edit-add>${icon('add')}Add file</button><span class="edit-gap"></span><button type="button" class="button quiet" data-edit-cancel>Cancel</button><button type="submit" class="button primary" data-edit-send>Send</button></div>`,
  )
  const field = box.querySelector('textarea')!
  const showFiles = () => paint(box.querySelector('.edit-files')!, [...edit.kept, ...edit.added].map(fileChip))
  const draft = editDraft(openChat(), message)
  field.addEventListener('input', () => keepDraft(draft, field.value))
  const leave = () => {
    keepDraft(draft, '')
    box.remove()
    row.classList.remove('editing')
    row.querySelector<HTMLElement>('[data-edit]')?.focus({ preventScroll: true })
  }
  onPress(box, {
    'data-edit-drop': (place) => {
      const file = [...edit.kept, ...edit.added][Number(place)]
      edit.kept = edit.kept.filter((one) => one !== file)
      edit.added = edit.added.filter((one) => one !== file)
      showFiles()
    },
    'data-edit-add': () =>
      pickFiles(async (file) => {
        const item = await guard('Reading a file', async () => late.fileToStoredItem(file), null)
        if (item) edit.added.push(item)
        showFiles()
      }),
    'data-edit-cancel': leave,
  })
  let isSending = false
  box.addEventListener('submit', async (event) => {
    event.preventDefault()
    // Files take a while, and so does what has to be taken back.
    if (isSending) return
    isSending = true
    await guard('Sending a reworded message', () => sendEdit(message, field.value.trim(), edit, leave), undefined)
    isSending = false
  })
  box.addEventListener('keydown', (event) => {
    if (isComposing(event)) return
    // The other keys of the box are buttons, which Enter presses.
    if (event.target === field && isSendKey(event)) box.requestSubmit()
    else if (event.key === 'Escape') leave()
    else return
    event.preventDefault()
    event.stopPropagation()
  })
  showFiles()
  // The rest of the row waits out of view, as it is.
  row.classList.add('editing')
  content.after(box)
  if (words !== undefined) return
  field.focus()
  field.setSelectionRange(field.value.length, field.value.length)
}

function fileChip(file: SentFile | Attachment, place: number): Markup {
  const name = file.name || 'file'
  const { error, readError20 } = file as Attachment
  const failure = error || (readError20 && vxReadErrorText20(readError20))
  return html`<span class="chip" title="${failure || name}">${
    isPicture(file as SentFile) && html`<img src="${file.dataUrl}" alt="">`
  }<span class="edit-file-name">${name}</span><button type="button" data-edit-drop="${place}" aria-label="Remove ${name}">✕</button></span>`
}

function pickFiles(take: (file: File) => Promise<void>): void {
  const picker = document.createElement('input')
  picker.type = 'file'
  picker.multiple = true
  picker.addEventListener('change', async () => {
    for (const file of picker.files ?? []) await take(file)
  })
  picker.click()
}

async function sendEdit(edited: Message, written: string, { kept, added }: Edit, leave: () => void): Promise<void> {
  const { withoutConfided } = await import('#chats/writing/secrets.soon')
  const text = openChat()?.build ? written : withoutConfided(written)
  if (!text && kept.length + added.length === 0) return
  // The composer's files are none of the edit's, and stay there.
  const fresh: Partial<Message> = {}
  if (added.length > 0) await late.keepFiles?.(fresh, added, [])
  const chat = openChat()
  const message = chat && find(chat, edited)
  if (!message) return
  const content = text || chatsSays(chat)('filesAlone')
  const waits = isWaiting(message)
  // The entry stays in the queue until that tab has its answer, which is one to the words from before.
  if (waits && isAnsweredElsewhere(message.id20)) {
    notify20('fail', 'Another tab is answering that message right now. Send your change once the answer is there.')
    return
  }
  if (waits && !rewordQueued(message.queueId20!, content)) {
    notify20('fail', 'That message could not be changed on this device — it waits as it was.')
    return
  }
  if (!waits) {
    await takeBack(chat, message, text)
    keepVersion(chat, message)
    endWith(chat, message)
  }
  reword(chat, message, content)
  message.files = [...kept, ...(fresh.files ?? [])]
  const notes = (message.fileManifest20 ?? []).filter((note) => kept.some(({ name }) => name === note.name))
  message.fileManifest20 = [...notes, ...(fresh.fileManifest20 ?? [])]
  if (waits) {
    save()
    leave()
    return paintNow()
  }
  const versions = message.variants58!
  const whose = ofOthersIn(message)
  versions.push({ content: message.content, whose, files: copyOf(message.files) ?? [], tail: [], buildJob: null })
  message.variantIdx58 = versions.length - 1
  delete chat.pendingGen57
  if (chat.build || chat.conv20?.stagedPlan20) late.resetBuildJob?.(chat)
  late.hideTyping?.()
  save()
  leave()
  paintNow()
  late.retrySend20?.(message)
}

/** Nothing has come of it yet, and what was written after it is no answer to it: all of that stays. */
const isWaiting = ({ queueId20, id20 }: Message) =>
  isQueued(queueId20) && !runningGenerations().some(({ messageId20 }) => messageId20 === id20)

/** Whoever has sent the beginning of a sentence goes on with it: what has come of the beginning was never wanted. */
export async function sayMore(chat: Chat, message: Message, text: string): Promise<void> {
  await takeBack(chat, message, text)
  endWith(chat, message)
  reword(chat, message, text)
  delete chat.pendingGen57
  save()
  paintNow()
  late.retrySend20?.(message)
}

/** A mail in it stays somebody else's, and another may have been pasted meanwhile. */
function reword(chat: Chat, message: Message, content: string): void {
  const [pasted, given] = [broughtIn(content, message.pasted), keptOf(unreadIn(message), content)]
  message.content = content
  delete message.readSoFar
  markAs(message, { pasted, given })
  if (message.pasted) chat.othersRead = true
}

/** All that has come of a message, before it says something else. */
async function takeBack(chat: Chat, message: Message, text: string): Promise<void> {
  stopWork(chat, message)
  const learnt = text === message.content ? null : timeOf(chat, message)
  if (learnt) (await import('#memory/facts/forget')).unlearn(chat.id, ...learnt)
  const undone = takeBackWork(chat, message)
  if (undone !== null) await undone
}

function endWith(chat: Chat, message: Message): void {
  chat.messages = chat.messages.slice(0, chat.messages.indexOf(message) + 1)
}

/** Another tab may have put a copy in its place while it was being edited. */
function find(chat: Chat, edited: Message): Message | undefined {
  const key = messageKey(edited)
  return chat.messages.find((one) => one === edited || (key && messageKey(one) === key))
}
