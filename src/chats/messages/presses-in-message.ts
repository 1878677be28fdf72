import { answerLater, resolveAsk74 } from '#chats/ask-once'
import { findPicture } from '#chats/messages/media-controls'
import { hiddenPassword } from '#chats/messages/message-cards'
import { lookOffline } from '#chats/messages/offline-picture'
import { keepRow } from '#chats/messages/painted-rows'
import { addPresses, type Press, whenRowStands } from '#chats/messages/row-parts'
import { chatsSays } from '#chats/says'
import { focusComposer, writeInComposer } from '#chats/writing/composer'
import { isMadeUp } from '#chats/writing/made-up-address'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { repaint } from '#core/shows'
import { openChat } from '#core/state'
import { keep, save } from '#core/storage'
import { copyText } from '#kit/clipboard'
import { sayFor } from '#kit/say-for'
import { isDesktop19 } from '#kit/screen-size'
import { choosePicture } from '#render/links'
import { forgetMarkup } from '#render/markdown'
import { mayGoTo } from '#render/sealed-frame'

// What the controls within a row's text and cards do. Those of the action bar stand in message-actions.ts.
addPresses({
  'data-log-head': ({ value, element, message, chat }) => {
    message[value as 'stepsOpen' | 'detailsOpen'] = toggle(element, element.nextElementSibling)
    keepRow(message)
    keep(chat)
  },
  'data-show-more63': ({ element, row }) => {
    const text = row.querySelector<HTMLElement>('.collapsed63')
    text?.classList.remove('collapsed63')
    element.remove()
    // Whoever came by keyboard reads on from here.
    text?.setAttribute('tabindex', '-1')
    text?.focus({ preventScroll: true })
  },
  'data-picture': async ({ value, element, chat, message }) => {
    // The button names the site alone, and the rest of the address may hold what a model has read.
    if (isMadeUp(value, chat, message) && !(await mayGoTo('Show this picture?', value, 'Show'))) return
    choosePicture(value)
    forgetMarkup()
    const picture = new Image()
    picture.alt = element.parentElement?.firstChild?.textContent?.trim() ?? ''
    picture.dataset.from = value
    element.parentElement?.replaceWith(picture)
    await findPicture(picture)
  },

  'data-sources': ({ message }) => late.openSourcesSheet?.(message.sources ?? [], 0),
  'data-cite': ({ value, message }) => late.openSourcesSheet?.(message.sources ?? [], Number(value) || 0),

  'data-sugg': ({ value }) => writeInComposer(value, 'typed'),
  // An option is an answer, so it's sent. Whatever is being written stays where it is.
  'data-opt104': ({ element, chat }) => {
    leaveButton()
    void late.sendText?.(element.dataset.optText ?? '', chat.id)
  },

  'data-retry-send': ({ message }) => late.retrySend20?.(message),
  'data-rescue87': async ({ element, message }) =>
    (await import('#chats/messages/try-again-button')).rescue87(element as HTMLButtonElement, message),

  'data-pw40-reveal': ({ row, message }) => {
    if (!revealed.delete(message)) revealed.add(message)
    showPassword(row, message)
  },
  'data-pw40-copy': async ({ element, message, chat }) => {
    const value = late.Password40?.retrieve(message)
    if (!value) return
    if (await copyText(value)) sayFor(element, chatsSays(chat, message)('password.copied'), 1500)
  },

  'data-smol': answerOffline,
  'data-confirm74': confirm,
  'data-codewait74-send': sendCode,

  'data-stage-action': ({ value, element, chat, message }) =>
    stage(element, async () => late.handleStageAction20?.(chat, value, message)),
  'data-add-back54': ({ value, element, chat }) => stage(element, async () => late.handleAddBack54?.(chat, value)),

  'data-voice-audio-remove63': ({ message, chat }) => {
    URL.revokeObjectURL(message.voiceAudio63 ?? '')
    delete message.voiceAudio63
    save(chat)
  },
})

/** The passwords that the user wants to see. Their rows are made anew while an answer ends. */
const revealed = new WeakSet<Message>()
whenRowStands((row, message) => revealed.has(message) && showPassword(row, message))

/** No markup holds one, since markup may be kept. */
function showPassword(row: HTMLElement, message: Message): void {
  const value = late.Password40?.retrieve(message)
  const [shown, button] = [row.querySelector('[data-pw40-value]'), row.querySelector('[data-pw40-reveal]')]
  if (!value || !shown || !button) return
  const isShown = revealed.has(message)
  shown.textContent = isShown ? value : hiddenPassword
  button.textContent = chatsSays(openChat(), message)(isShown ? 'password.hide' : 'password.show')
}

/** Opens or closes what a head stands for. True when it's open now. */
function toggle(head: HTMLElement, body: Element | null): boolean {
  const isOpen = !body?.classList.toggle('hidden')
  head.classList.toggle('open', isOpen)
  head.setAttribute('aria-expanded', String(isOpen))
  return isOpen
}

async function answerOffline({ element, message, chat }: Press): Promise<void> {
  const button = element as HTMLButtonElement
  button.disabled = true
  button.textContent = 'Downloading model… keep this tab open'
  await lookOffline(chat, message)
}

/** Whoever looks something up in another chat finds their correction again. */
whenRowStands((row, message, chat) => {
  for (const input of row.querySelectorAll<HTMLInputElement>('[data-confirm74-field]')) {
    input.addEventListener('input', () => {
      const field = message.confirm74?.editable?.find(({ id }) => id === input.dataset.confirm74Field)
      if (field) Object.assign(field, { value: input.value, writtenAt: Date.now() })
      keepRow(message)
    })
    input.addEventListener('change', () => keep(chat))
  }
})

/** A question whose asker is gone, as after a reload, must not go on looking alive. */
async function confirm({ value, element, message, chat }: Press): Promise<void> {
  const fields: Record<string, string> = {}
  const inputs = element.closest('.confirm74')?.querySelectorAll<HTMLInputElement>('[data-confirm74-field]') ?? []
  for (const input of inputs) fields[input.dataset.confirm74Field!] = input.value
  const choice = element.dataset.choice74 ?? ''
  if (resolveAsk74(value, choice, fields) || !message.confirm74 || message.confirm74.resolved) return
  if ((await answerLater({ id: value, choice, fields }, chat)) || message.confirm74.resolved) return
  message.confirm74.resolved = 'expired'
  save(chat)
}

async function sendCode({ element, row, message, chat }: Press): Promise<void> {
  const code = row.querySelector<HTMLInputElement>('[data-codewait74-input]')?.value.trim()
  if (!code) return
  const button = element as HTMLButtonElement
  button.disabled = true
  const taken = await guard('Handing over a code', async () => late.lvFeedCode74?.(chat.id, code, message), false)
  if (taken && message.codeWait74) {
    message.codeWait74.done = true
    save(chat)
  } else {
    button.disabled = false
  }
}

/** It goes away with its question, and whoever came by keyboard would begin at the top of the page. */
function leaveButton(): void {
  if (isDesktop19()) focusComposer({ preventScroll: true })
}

async function stage(button: HTMLElement, work: () => Promise<unknown>): Promise<void> {
  leaveButton()
  ;(button as HTMLButtonElement).disabled = true
  await guard('A step of a build', work, undefined)
  ;(button as HTMLButtonElement).disabled = false
  repaint()
}
