/*
 * Draws the cards on which a model's key or a service's token is entered, replaced or removed, and
 * carries out what is pressed on them. Both cards run through the same functions; a `Kind` holds
 * all that differs between them, from the field of the message to the vault calls. Pieces, presses
 * and input listeners are registered as the module loads. A press calls the vault through `late`,
 * and a failure or a removal is then written on the card and saved with the chat.
 */
import { vexoChatOfMsg70 } from '#chats/message'
import type { KeyCard } from '#chats/messages/message-fields'
import { keepRow } from '#chats/messages/painted-rows'
import { addPieces, addPresses, type Press, whenRowStands } from '#chats/messages/row-parts'
import { chatsSays } from '#chats/says'
import { isStop } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'

/** A key goes from the field straight to the vault. It never stands on the message, which holds only its name. */
interface Kind {
  field: 'vaultKeyCard87' | 'vaultApiKeyCard88'
  /**
   * The beginning of the attributes that tie markup to presses: `data-vaultkey87` gives
   * `data-vaultkey87-save`, `-remove`, `-cancel` and `-input`.
   */
  hook: 'data-vaultkey87' | 'data-vaultkey88'
  word: 'key' | 'token'
  unnamed: string
  /**
   * Undefined when `late` has no such function; `trying` then takes it for a failure.
   */
  store(card: KeyCard, key: string, message: Message): Promise<boolean> | undefined
  remove(ref: string): Promise<{ ok?: boolean }> | undefined
  /** What this device knows of it goes as well. */
  forget(ref: string, message: Message): void
}

/**
 * The pieces below take their kind by its place in this list, so the order must stay.
 */
const kinds: Kind[] = [
  {
    field: 'vaultKeyCard87',
    hook: 'data-vaultkey87',
    word: 'key',
    unnamed: 'this model',
    store: ({ ref }, key, message) => late.saveVaultModelKey87?.(ref, key, message),
    remove: (ref) => late.deleteVaultModel87?.(ref),
    forget(ref, message) {
      late.vaultModelRemoveLocal87?.(ref)
      const chat = state.chats[vexoChatOfMsg70(message) ?? '']
      // Only a chat that uses this very key loses its choice: removing `r1` ends `vault87:r1` and
      // leaves any other model alone.
      if (chat?.model76 === `vault87:${ref}`) {
        chat.model76 = null
        save()
      }
      repaint()
    },
  },
  {
    field: 'vaultApiKeyCard88',
    hook: 'data-vaultkey88',
    word: 'token',
    unnamed: 'this service',
    store: ({ ref }, key, message) => late.saveVaultApiKey88?.(ref, key, message),
    remove: (ref) => late.deleteVaultApiService88?.(ref),
    forget() {},
  },
]

addPieces({
  'model-key': (message, chat) => keyCard(message, kinds[0]!, chat),
  'service-key': (message, chat) => keyCard(message, kinds[1]!, chat),
})

for (const kind of kinds) {
  addPresses({
    [`${kind.hook}-save`]: (press: Press) => store(press, kind),
    [`${kind.hook}-remove`]: (press: Press) => remove(press, kind),
    [`${kind.hook}-cancel`]: ({ message, chat }: Press) => {
      // The card stays on the message, but `keyCard` draws nothing for it from now on.
      message[kind.field]!.done = true
      save(chat)
    },
  })
  whenRowStands((row, message) => {
    if (message[kind.field]) fieldOf(row, kind)?.addEventListener('input', () => forgetError(row, message, kind))
  })
}

function keyCard(message: Message, { field, hook, word, unnamed }: Kind, chat?: Chat): Markup | null {
  const card = message[field]
  if (message.role !== 'assistant' || !card) return null
  const { held, error, done, removed, serviceName: service } = card
  const name = card.displayName || ('modelId' in card && card.modelId) || unnamed
  const says = chatsSays(chat, message)
  // The message above may have said the same.
  const isTold = says.tongue !== 'en' || message.content.startsWith('Paste your ')
  // Asked before `done`, because a removal sets both; the other way round, this note would never
  // be seen.
  if (removed) return html`<p class="card-note">${says('key.removed', { word, name })}</p>`
  if (done) return null
  const label = says('key.label', { service, word, name })
  const save = says(held ? 'key.replace' : 'key.save', { word })
  return html`<form class="card key-card" data-keystate138="${error ? 'error' : 'empty'}"><label><span class="${isTold && 'visually-hidden'}">${label}</span><input class="input" type="password" placeholder="${says('key.placeholder', { word })}" autocomplete="off" autocapitalize="off" spellcheck="false" ${attribute(`${hook}-input`)}></label>${
    error && html`<p class="field-error codewait74-error138" role="alert">${error}</p>`
  }<div class="card-buttons"><button type="submit" class="button primary" ${attribute(`${hook}-save`)}>${save}</button>${
    held && html`<button type="button" class="button" ${attribute(`${hook}-remove`)}>${says('key.remove')}</button>`
  }<button type="button" class="button quiet" ${attribute(`${hook}-cancel`)}>${says('key.cancel')}</button></div></form>`
}

/**
 * The names of attributes are put together at run time, so they go into the tag as markup of their
 * own.
 */
function attribute(name: string): Markup {
  return html`${name}`
}

function fieldOf(row: HTMLElement, { hook }: Kind): HTMLInputElement | null {
  return row.querySelector(`[${hook}-input]`)
}

function forgetError(row: HTMLElement, message: Message, kind: Kind): void {
  const card = message[kind.field]
  // The first keystroke after a failure clears the error; later ones end here.
  if (!card?.error) return
  card.error = ''
  const shown = fieldOf(row, kind)?.closest<HTMLElement>('.key-card')
  shown?.querySelector('.codewait74-error138')?.remove()
  if (shown) shown.dataset.keystate138 = 'empty'
  keepRow(message)
}

async function store({ element, row, message, chat }: Press, kind: Kind): Promise<void> {
  const field = fieldOf(row, kind)
  const card = message[kind.field]
  // Trimming is only for this test; the vault gets the key as it was typed.
  if (!field?.value.trim() || !card) return
  const button = element as HTMLButtonElement
  // Keeps a second press from sending anything while the vault hasn't answered.
  button.disabled = true
  button.textContent = chatsSays(chat, message)('key.saving')
  const key = field.value
  // Whatever comes of it, the key leaves the page.
  field.value = ''
  const saved = await trying(() => kind.store(card, key, message), false)
  // On success nothing is written here: `kind.store` was given the message along with the key.
  if (saved) return
  card.error = chatsSays(chat, message)('key.notSaved', { word: kind.word })
  save(chat)
}

const armedTime = 3000

/**
 * The first press only arms the button, and a second one within `armedTime` removes the key.
 * Pressed at 0 and 2 seconds it is removed; pressed at 0 and 4 seconds it is merely armed again.
 */
async function remove({ element, message, chat }: Press, kind: Kind): Promise<void> {
  const button = element as HTMLButtonElement
  const card = message[kind.field]
  const says = chatsSays(chat, message)
  if (!card) return
  // The mark stands on the button itself and not on the card, so it is never saved with the chat.
  if (button.dataset.armed138 !== 'true') {
    button.dataset.armed138 = 'true'
    button.textContent = says('key.confirm')
    setTimeout(() => {
      // The removal is already under way, and its button must not be given its first word back.
      if (button.disabled) return
      delete button.dataset.armed138
      button.textContent = says('key.remove')
    }, armedTime)
    return
  }
  button.disabled = true
  const answer = await trying(() => kind.remove(card.ref), undefined)
  // Anything but a plain `ok: true` counts as a failure, also no answer at all, and then what the
  // device knows of the key is kept.
  if (answer?.ok === true) {
    kind.forget(card.ref, message)
    Object.assign(card, { done: true, removed: true, error: '' })
  } else {
    card.error = says('key.notRemoved', { word: kind.word })
  }
  save(chat)
}

/** The card itself says that something went wrong, so nobody else needs to know. */
async function trying<T>(work: () => Promise<T> | undefined, otherwise: T): Promise<T> {
  // The work is started inside the `try`, so an error thrown before there is a promise is caught
  // too. An answer of `undefined` becomes `otherwise`, while `false` is passed on as it is.
  try {
    return (await work()) ?? otherwise
  } catch (error) {
    // A stop isn't worth a warning. The error itself is left out of the log.
    if (!isStop(error)) console.warn('[Vexora] The vault did not answer as it should.')
    return otherwise
  }
}
