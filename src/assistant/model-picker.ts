/*
 * Draws the sheet in which a model is chosen and hands the choice on: to the open chat, to the
 * setting for all chats, or to a message that is answered anew. Opening it paints what is already
 * known, then refresh asks for the models and paints again. The painting goes through paintPicker,
 * which keeps the text it drew in `shown` and puts the search filter back on. `mode` is set on
 * opening and read again when a row is pressed, so it decides both what is listed and where the
 * choice goes.
 */
import { repaint } from '#core/shows'
import { appNames } from '#rules/app-names'
import './model-picker.late.css'
import { pickerAgentModel131 } from '#agents/agent-model'
import { chooseModel, choosingFor, shortName } from '#assistant/chat-model'
import { chooseWay, wayRows } from '#assistant/chat-ways'
import { askForModels, hasOwnRelay, knownModels, whyMissing } from '#assistant/known-models'
import { openModelDrawer156 } from '#assistant/model-drawer'
import { type ModelGroup, type ModelList, type ModelRow, modelList, serviceOf } from '#assistant/model-list'
import { presetPresses, presetRows } from '#assistant/preset-rows'
import { answeringRoute } from '#assistant/provider-settings'
import { stackedSheet } from '#assistant/stacked-sheet'
import { tellOfModelsBack } from '#assistant/watched-models'
import { regenWithModel156 } from '#chats/messages/answer-anew'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { onPress } from '#kit/page'
import { renew } from '#kit/renew'
import { pinnedModel76 } from '#models/catalogue'
import { modelMeta156, modelOpenness156, modelPickBlocked156 } from '#models/model-facts'
import { pickedModel76, wishedModel } from '#models/picked-model'

/** Whose model is chosen: that of the open chat, the one for all chats, or the one that answers a message anew. */
export type PickerMode = 'chat' | 'preferred' | 'regen'

const titles: Record<PickerMode, string> = {
  chat: 'Model for this chat',
  preferred: 'Model for all chats',
  regen: 'Answer again with',
}
/** Up to so many are seen at a glance. */
const fewModels = 7
/** More than a window has room for. The rest follows once the sheet has risen, so that a long list opens as fast. */
const atOnce = 16
/**
 * Milliseconds. Used when an address is already known; otherwise there is hardly a list to hold
 * back and refresh runs without the wait.
 */
const risenAfter = 150

/**
 * The search field and the empty note are handed over apart from the content that paintPicker
 * renders, so a repaint of the body doesn't touch what was typed.
 */
const sheet = stackedSheet('modelPickerModal76', {
  top: html`<label class="search-field model-search">${icon('search')}<input type="search" id="modelPickerFilter132" placeholder="Search models…" aria-label="Search models" autocomplete="off" /></label>`,
  foot: html`<p id="modelPickerEmpty132" class="empty" hidden>No models match your search.</p>`,
})
/**
 * Must still hold when a row is pressed: pick, answerAgain and the painting all branch on it.
 */
let mode: PickerMode = 'chat'
/**
 * Stays set after the sheet has closed, which is why answerAgain looks at the mode as well.
 */
let asked: { message: Message; answer: Message | undefined } | null = null
/**
 * True from the opening until askForModels has come back. Without it an empty list would say that
 * nothing is connected while the question is still under way.
 */
let isAsking = false
/**
 * The last askForModels came back without success. What is listed then is what was known before.
 */
let isSilent = false
/**
 * Text of the last painting, empty until there has been one. Comparing it spares drawing the same
 * list twice.
 */
let shown = ''
/** Drawn ahead, and not opened since. */
let isUntouched = false

/** Shows at once what was there last, then asks the relay. */
export function openModelPicker76(wanted?: string): void {
  // Anything but the two known words, also no word at all, means the open chat.
  mode = wanted === 'preferred' || wanted === 'regen' ? wanted : 'chat'
  sheet.body.id = 'modelPickerBody76'
  isAsking = true
  // Painted before the sheet opens, so that it rises with its content, and with 16 rows at the
  // most.
  paintPicker(atOnce)
  sheet.open(titles[mode])
  setTimeout(refresh, knownModels().address ? risenAfter : 0)
}

/** In a quiet moment: a list that has never been asked for could show nothing at first, and it opens sooner once drawn. */
export async function getReady(): Promise<void> {
  // Without an address nothing has been learnt about the models yet, so the list is fetched first.
  if (!knownModels().address) await askForModels(() => undefined)
  // Looked at after the wait, since the user may have opened the sheet meanwhile. Painting now
  // would cut an open list back to 16 rows.
  if (sheet.isOpen() || shown) return
  paintPicker(atOnce)
  // Has to follow the painting, because paintPicker clears this flag at its end.
  isUntouched = true
}

/**
 * Paints the whole known list first, lets askForModels paint through the callback, and paints once
 * more with the outcome. isSilent and isAsking are set before that last painting, as the notes and
 * the empty text depend on them.
 */
async function refresh(): Promise<void> {
  paintOpen()
  isSilent = !(await askForModels(paintOpen))
  isAsking = false
  paintOpen()
  repaint()
}

/** The message is answered anew with the model that is chosen, in the place of the given answer. */
export function openRegenPicker156(message: Message, answer?: Message): void {
  asked = { message, answer }
  openModelPicker76('regen')
}

/**
 * An answer may come after the user has closed the sheet, and then there is nothing to draw.
 */
function paintOpen(): void {
  if (sheet.isOpen()) paintPicker()
}

/**
 * Builds the content and puts it in the body. An open sheet is renewed, and only when the text
 * differs. A closed one is painted afresh, unless getReady drew the same text and nothing has been
 * painted since. Without `most` the list is not cut.
 */
function paintPicker(most = Number.POSITIVE_INFINITY): void {
  const chat = choosingFor()
  const list = modelList(mode === 'preferred' ? null : chat)
  const rows = list.groups.flatMap((group) => group.rows)
  // Models count as seen only on an open sheet, so a list drawn ahead tells nothing. Blocked ones
  // are left out.
  if (sheet.isOpen()) tellOfModelsBack(rows.filter(({ block }) => !block.blocked))
  sheet.body.closest('.sheet')!.classList.toggle('few-models', rows.length <= fewModels)
  // Only the drawn groups are cut. `rows` stays whole, so with 40 models and room for 16 the notes
  // and the one-model case still go by 40.
  const inView = rows.length > most ? { ...list, groups: begun(list.groups, most) } : list
  const content = html`${notes(chat, list, rows)}${models(chat, inView, rows)}${mode !== 'preferred' && more(chat)}${foot(list, chat)}`
  // Most often the relay says what was known. To compare each element of a long list costs a phone more than to build it.
  if (sheet.isOpen()) {
    if (content.text !== shown) renew(sheet.body, content)
  } else if (!isUntouched || content.text !== shown) paint(sheet.body, content)
  isUntouched = false
  shown = content.text
  // New rows come without their hidden marks, so the filter has to be applied after the painting.
  filterModelPicker132(searchField().value)
}

/** The first rows of the list. */
function begun(groups: ModelGroup[], most: number): ModelGroup[] {
  // Counts down across the groups. With 16 to give, groups of 10, 4 and 8 rows yield 10, 4 and 2.
  // A group that gets none is dropped together with its heading.
  let left = most
  return groups.flatMap((group) => {
    const rows = group.rows.slice(0, Math.max(left, 0))
    left -= rows.length
    return rows.length > 0 ? { ...group, rows } : []
  })
}

/**
 * An entry that is false is a note that doesn't apply.
 */
function notes(chat: Chat, { note }: ModelList, rows: ModelRow[]): (Markup | false)[] {
  const chosen = mode === 'preferred' ? state.preferredModel76 : wishedModel(chat)
  // With nothing chosen this is the empty string, the same as for a chosen model that isn't
  // missing, so one check covers both.
  const missing = chosen && whyMissing(chosen)
  // False in the mode for all chats, empty when nothing is pinned. Both leave the note out.
  const pinned = mode !== 'preferred' && pinnedModel76()
  const instead = pinned || mode === 'preferred' ? 'Choose another.' : 'Auto answers until you choose another.'
  return [
    isSilent &&
      html`<p class="model-note" role="status">Vexora’s own server gives no answer. ${rows.length > 0 && 'These models were there last.'}</p>`,
    missing !== '' &&
      html`<p class="model-note warning" role="status">${icon('warning')}<span><strong>${shortName(chosen)}</strong> is ${missing}. ${instead}</span></p>`,
    pinned !== false &&
      pinned !== '' &&
      html`<p class="model-note">${shortName(pinned)} answers in all chats. Choose one here, and each chat has its own again.</p>`,
    note !== '' && html`<p class="model-note">${note}</p>`,
  ]
}

function models(chat: Chat, { groups }: ModelList, rows: ModelRow[]): Markup {
  // Auto has the empty id. 'tree' differs from it, so Auto isn't marked while the chat sorts
  // messages.
  const picked = mode === 'preferred' ? state.preferredModel76 : chat.tree158 ? 'tree' : pickedModel76(chat)
  // Where a route answers without any row, the list still goes on to offer Auto.
  if (rows.length === 0 && !answeringRoute()) {
    // When the server was silent no words are given here, since the notes above say so already.
    const words = isAsking ? 'Looking for your models…' : !isSilent && 'No language model is connected yet.'
    return html`<p class="empty" data-key="none">${words}</p>`
  }
  // The id of the single model, or false. It goes by the whole list, not by the rows that are
  // drawn.
  const only = mode !== 'preferred' && rows.length === 1 && rows[0]!.id
  // With one model there is nothing to choose, and it says so.
  if (only && (!picked || picked === only)) {
    // The row is marked as picked even when the chat is on Auto. A chat that wishes for another
    // model gets the full list below instead, so that it can be changed.
    return group(groups[0]!, only, 'It answers everything. Connect another one, and you can choose here.')
  }
  // The empty id makes choose store null, gives the button its name as title, and leaves out the
  // button to learn more.
  const auto = {
    id: '',
    name: 'Auto',
    about: whoAnswers(chat, groups),
    block: { blocked: false },
    missing: '',
  } as const
  return html`${mode !== 'preferred' && group({ title: '', about: '', rows: [auto] }, picked)}${groups.map((one) => group(one, picked))}`
}

/**
 * The agent's model goes before the route that stands in, and that one before the usual model.
 */
function whoAnswers(chat: Chat, groups: ModelGroup[]): string {
  const ofAgent = pickerAgentModel131(chat)
  if (ofAgent) return `${shortName(ofAgent)} answers, as the agent of this chat wants it`
  const standIn = answeringRoute()?.displayName
  const usual = standIn ?? (knownModels().usual || knownModels().names[0] || 'The usual model')
  // Only then is there no other model to fall back on, and the text promises none.
  const isAlone = standIn !== undefined || (groups.length === 1 && hasOwnRelay())
  return isAlone ? `${usual} answers` : `${usual} answers, and another one only when it is down`
}

function group({ title, about, rows }: ModelGroup, picked: string, note = ''): Markup {
  return html`<section class="model-group" data-key="${title || 'auto'}">
    ${title && html`<h3 class="model-leg76">${title}${about && html` <small>— ${about}</small>`}</h3>`}
    ${rows.map((row) => modelRow(row, row.id === picked))}
    ${note && html`<p class="setting-note">${note}</p>`}
  </section>`
}

/**
 * A blocked or missing model keeps a working button, because pick explains what is in the way.
 */
function modelRow({ id, name, about, block, missing }: ModelRow, isPicked: boolean): Markup {
  return html`<div class="model-row76${missing && ' off'}${block.blocked && ' capped'}" data-key="model ${id}">
    <button type="button" class="row" data-model="${id}" title="${id || name}" ${isPicked && html`aria-current="true"`}>
      <span class="row-text"><span class="model-name" dir="auto">${name}</span><small>${about}</small></span>
      ${block.blocked && html`<span class="tag">${block.text}</span>`}${isPicked && icon('check')}
    </button>
    ${id && html`<button type="button" class="icon-button" data-learn="${id}" title="Learn more" aria-label="Learn more about ${name}">${icon('info')}</button>`}
  </div>`
}

/** What else can be chosen for a chat. */
function more(chat: Chat): (Markup | null)[] {
  // Left out when a message is answered anew, which needs a model that answers.
  const tree =
    mode === 'chat'
      ? html`<section class="model-group" data-key="decisions">
          <h3 class="model-leg76">Decisions <small>— Sorts a message instead of chatting</small></h3>
          <div class="model-row76"><button type="button" class="row" data-tree ${chat.tree158 && html`aria-current="true"`}>
            <span class="row-text">${appNames.sorter} <small>Says what a message is, instead of answering it</small></span>${chat.tree158 && icon('check')}
          </button></div>
        </section>`
      : null
  const ways = html`<section class="model-group" data-key="ways">
    <h3 class="model-leg76">How it answers</h3>
    ${wayRows(chat).map((row) => html`<div class="model-row76">${row}</div>`)}
  </section>`
  return [presetRows(chat), ways, tree]
}

function foot({ groups }: ModelList, { mode: ofChat }: Chat): Markup {
  const { open, total, closed } = modelOpenness156()
  const hasRouted = groups.some(({ rows }) => rows.some(({ id }) => modelMeta156(id).leg === 'openrouter'))
  // One closed name gives "A’s weights are not public.", two give "A, B’ weights are not public."
  const isClosed =
    closed.length > 0 && ` ${closed.join(', ')}${closed.length === 1 ? '’s' : '’'} weights are not public.`
  return html`<footer class="model-foot" data-key="foot">
    ${hasRouted && total > 0 && html`<p class="setting-note">${open} of the ${total} OpenRouter models are open weights.${isClosed}</p>`}
    ${ofChat === 'imagine' && html`<button type="button" class="button" data-screen="genStudio133">${icon('image')} Models for pictures</button>`}
    <button type="button" class="button" data-screen="settings-models">${icon('add')} Connect a model</button>
  </footer>`
}

/**
 * Takes the first input under the body's parent, so another one placed ahead of the search field
 * would be taken instead. It is already called while this module loads.
 */
function searchField(): HTMLInputElement {
  return sheet.body.parentElement!.querySelector('input')!
}

/** Leaves the rows that hold what was typed, and the headings that still have one. */
export function filterModelPicker132(text: string): void {
  // Empty text is contained in every row, so clearing the field brings them all back.
  const wanted = text.trim().toLowerCase()
  const rows = Array.from(sheet.body.querySelectorAll<HTMLElement>('.model-row76'))
  for (const row of rows) row.hidden = !wordsOf(row).toLowerCase().includes(wanted)
  // Comes after the rows, since a section is hidden when no row in it is left visible. The ways
  // and the sorter are rows of the same class and are filtered too.
  for (const section of sheet.body.querySelectorAll<HTMLElement>('.model-group'))
    section.hidden = !section.querySelector('.model-row76:not([hidden])')
  sheet.body.parentElement!.querySelector<HTMLElement>('#modelPickerEmpty132')!.hidden = rows.some((row) => !row.hidden)
}

/** A model is also known by its id and by the service that it comes from. */
function wordsOf(row: HTMLElement): string {
  const id = row.querySelector<HTMLElement>('[data-model]')?.dataset.model
  // A typed space would not match a non-breaking one.
  return [row.textContent!.replaceAll('\u00a0', ' '), ...(id ? [id, serviceOf(id)] : [])].join('\n')
}

/** What can't be chosen now says why instead. */
function pick(id: string): void {
  // Asked at the press, since the limit may have changed after the row was drawn. For lack of
  // capacity the drawer opens over the sheet, which stays; in other cases the sheet closes first.
  const block = modelPickBlocked156(id, mode === 'preferred' ? null : choosingFor())
  if (block.blocked && block.reason === 'capacity') openModelDrawer156(id)
  else {
    sheet.close()
    if (block.blocked) late.showCapBanner156?.(openChat(), id)
    else if (mode === 'preferred') prefer(id)
    else choose(choosingFor(), id)
  }
}

function prefer(id: string): void {
  state.preferredModel76 = id === state.preferredModel76 ? '' : id
  save()
}

/** The chosen one, pressed again, leads back to Auto. */
function choose(chat: Chat, id: string): void {
  // Pressing the picked model or Auto gives null. While the chat sorts messages, pressing its
  // picked model chooses that model instead of clearing it.
  const model = id === pickedModel76(chat) && !chat.tree158 ? null : id || null
  // Stored before answerAgain, which reads the model back from the chat.
  chooseModel(chat, { model })
  answerAgain()
}

/** With what was chosen, a model or a preset, where a message waits for it. */
function answerAgain(): void {
  if (mode === 'regen' && asked) regenWithModel156(asked.message, choosingFor().model76, asked.answer)
}

function presetChosen(): void {
  sheet.close()
  answerAgain()
}

function pickTree(): void {
  const chat = choosingFor()
  sheet.close()
  // Both ways clear the model, so switching the sorter off leads to Auto.
  chooseModel(chat, { model: null, tree: !chat.tree158 })
}

// Bound once to the body and told apart by data attributes, so rows that are painted later need no
// handlers of their own.
onPress(sheet.body, {
  'data-model': pick,
  'data-learn': (id) => openModelDrawer156(id),
  'data-tree': pickTree,
  'data-screen': (id) => {
    sheet.close()
    late.openSettingsScreen76?.(id)
  },
  ...presetPresses({ chat: choosingFor, done: presetChosen, changed: () => paintPicker() }),
})
// A change that chooseWay doesn't take up is neither saved nor painted.
sheet.body.addEventListener('change', ({ target }) => {
  const { name, value } = target as HTMLSelectElement
  if (!chooseWay(choosingFor(), name, value)) return
  save()
  paintPicker()
})
searchField().addEventListener('input', () => filterModelPicker132(searchField().value))
