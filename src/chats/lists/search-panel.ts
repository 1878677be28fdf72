import { renderChatList } from '#chats/lists/chat-list'
import { railPanelChats175 } from '#chats/lists/listed-chats'
import {
  chatHits,
  chatSearch,
  countHits,
  type Hit,
  mostShown,
  prepareSearch,
  setChatSearch,
  titleHolds,
} from '#chats/lists/search'
import { openMessageById103 } from '#chats/messages/go-to-message'
import { chatsSays } from '#chats/says'
import { openChat } from '#core/state'
import { allChats, areAllWhole } from '#core/whole-chats'
import { announce } from '#kit/announce'
import type { KeyedRow } from '#kit/keyed-rows'
import { paintLongList } from '#kit/long-list'
import { html, type Markup } from '#kit/markup'
import { byId, onPress, whenShown } from '#kit/page'
import { excerpt103, searchPattern, searchWords } from '#rules/language/words'
import { withoutMarks } from '#rules/text'

/** One beside the conversation, one in the drawer: never are both in view. Each has its own place for what is found. */
const places: Record<string, () => void> = { chatsPanelSearch175: showBeside, chatSearchInput: renderChatSearch74 }

export function wireSearch(): void {
  for (const [id, show] of Object.entries(places)) {
    const field = byId<HTMLInputElement>(id)
    field.addEventListener('focus', () => void allChats().then(() => prepareSearch()))
    field.addEventListener('input', () => searchChats(field.value, show))
    field.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape' || !chatSearch()) return
      // It ends the search, not the reply that is being written.
      event.preventDefault()
      clearChatSearch()
    })
  }
  byId('chatSearchClear74').addEventListener('click', () => {
    clearChatSearch()
    byId('chatSearchInput').focus()
  })
  const open = (chatId: string, { dataset }: HTMLElement) => openMessageById103(chatId, dataset.hitMessage ?? '')
  onPress(byId('chatsPanelHits'), { 'data-hit-chat': open })
  onPress(byId('chatSearchResults'), {
    'data-hit-chat': (chatId, hit) => {
      if (open(chatId, hit)) clearChatSearch()
    },
  })
}

export function clearChatSearch(): void {
  if (chatSearch()) searchEverywhere('')
}

/** As if it had been typed there, for whoever comes with their words from elsewhere. */
export function searchEverywhere(text: string): void {
  for (const id of Object.keys(places)) byId<HTMLInputElement>(id).value = text
  searchChats(text, () => {
    showBeside()
    renderChatSearch74()
  })
}

/** Follows each letter: the lists keep the titles that hold the text, and messages are found by its words. */
function searchChats(text: string, show: () => void): void {
  setChatSearch(text)
  const searched = chatSearch()
  const again = () => chatSearch() === searched && searchChats(text, show)
  if (searched && !areAllWhole()) void allChats().then(again)
  byId('chatSearchClear74').classList.toggle('hidden', !chatSearch())
  renderChatList()
  show()
  const found = chatHits()
  if (found.uncounted.length > 0) void whenShown().then(async () => (await countHits(found)) && show())
  clearTimeout(telling)
  if (searched) telling = setTimeout(tellCount, untilTold)
}

/** In milliseconds: whoever goes on writing isn't interrupted. */
const untilTold = 1000
let telling: ReturnType<typeof setTimeout> | undefined

/** Where they are listed nobody hears while writing. */
function tellCount(): void {
  const { titles, messageCount } = chatHits()
  const says = chatsSays(openChat())
  announce(says('found.count', { count: titles.length + messageCount }), says.tongue)
}

function showBeside(): void {
  const { messages, messageCount } = chatHits()
  paintLongList(byId('chatsPanelHits'), () => results(messages, messageCount), chatSearch())
}

/** In the drawer the results take the place of the lists, so the titles stand among them. */
function renderChatSearch74(): void {
  const { titles, messages, messageCount } = chatHits()
  const count = titles.length + messageCount
  // When no title holds it either, the lists say so.
  const isMissed = chatSearch() && count === 0 && railPanelChats175().some(titleHolds)
  const missed = html`<p class="cp-empty175">No messages match "${chatSearch()}".</p>`
  const rows = () => (isMissed ? [['none', missed] as const] : results([...titles, ...messages], count))
  paintLongList(byId('chatSearchResults'), rows, chatSearch())
}

function* results(hits: Hit[], found: number): Generator<KeyedRow> {
  if (found === 0) return
  const count = chatHits().uncounted.length > 0 ? `${found}+` : found
  const told = chatsSays(openChat())(found > mostShown ? 'found.shown' : 'found.count', { count, shown: mostShown })
  yield ['head', html`<p class="section-head">${told}</p>`]
  for (const [place, hit] of hits.slice(0, mostShown).entries()) yield [`hit ${place}`, hitRow(hit)]
}

function hitRow({ chat, messageId, text }: Hit): Markup {
  const excerpt = text === undefined ? 'Title match' : highlightSnip189(excerpt103(withoutMarks(text), chatSearch()))
  return html`<button type="button" class="hit" data-hit-chat="${chat.id}" data-hit-message="${messageId}"><span class="cp-title175" dir="auto">${chat.title || 'Chat'}</span><small dir="auto">${excerpt}</small></button>`
}

/** A single letter would be marked everywhere. */
function highlightSnip189(excerpt: string): Markup {
  const pattern = searchPattern(searchWords(chatSearch()).filter(({ text, as }) => as === 'part' || text.length > 1))
  const hits = pattern ? [...excerpt.matchAll(pattern)] : []
  let end = 0
  const pieces = hits.map(({ 0: hit, index }) => {
    const before = excerpt.slice(end, index)
    end = index + hit.length
    return html`${before}<mark>${hit}</mark>`
  })
  return html`${pieces}${excerpt.slice(end)}`
}
