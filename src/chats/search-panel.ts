import { renderChatList } from '#chats/chat-list'
import { railPanelChats175 } from '#chats/listed-chats'
import { openMessageById103 } from '#chats/open-message'
import { chatHits, chatSearch, type Hit, setChatSearch, titleHolds } from '#chats/search'
import { html, type Markup, paint } from '#kit/markup'
import { byId, findId, onPress } from '#kit/page'
import { excerpt103, wordsOf103 } from '#rules/words'

const mostShown = 30

/** One beside the conversation, one in the drawer: never are both in view. */
const fields = ['chatsPanelSearch175', 'chatSearchInput']

/** Follows each letter: the lists keep the titles that hold the text, and messages are found by its words. */
export function searchChats(text: string): void {
  setChatSearch(text)
  renderChatList()
  renderChatSearch74()
}

export function clearChatSearch(): void {
  for (const id of fields) {
    const field = findId<HTMLInputElement>(id)
    if (field) field.value = ''
  }
  findId('chatSearchClear74')?.classList.add('hidden')
  if (chatSearch()) searchChats('')
}

export function wireSearch(): void {
  const field = byId<HTMLInputElement>('chatsPanelSearch175')
  field.addEventListener('input', () => searchChats(field.value))
  const open = (chatId: string, { dataset }: HTMLElement) => openMessageById103(chatId, dataset.hitMessage ?? '')
  onPress(byId('chatsPanelHits'), { 'data-hit-chat': open })
  onPress(byId('chatSearchResults'), {
    'data-hit-chat': (chatId, hit) => {
      if (open(chatId, hit)) clearChatSearch()
    },
  })
}

/** In the drawer the results take the place of the lists, so the titles stand among them. */
function renderChatSearch74(): void {
  const { titles, messages } = chatHits()
  paint(byId('chatsPanelHits'), results(messages))
  const all = results([...titles, ...messages])
  // When no title holds it either, the lists say so.
  const isMissed = chatSearch() && all.length === 0 && railPanelChats175().some(titleHolds)
  const missed = html`<p class="cp-empty175">No messages match "${chatSearch()}".</p>`
  paint(byId('chatSearchResults'), isMissed ? missed : all)
}

function results(hits: Hit[]): Markup[] {
  if (hits.length === 0) return []
  const more = hits.length > mostShown ? ` — showing ${mostShown}` : ''
  const count = `${hits.length} ${hits.length === 1 ? 'result' : 'results'}${more}`
  return [html`<p class="section-head">${count}</p>`, ...hits.slice(0, mostShown).map(hitRow)]
}

function hitRow({ chat, messageId, text }: Hit): Markup {
  const excerpt = messageId ? highlightSnip189(excerpt103(text, chatSearch())) : 'Title match'
  return html`<button type="button" class="row hit" data-hit-chat="${chat.id}" data-hit-message="${messageId}"><span class="row-text"><span class="hit-title" dir="auto">${chat.title || 'Chat'}</span><small dir="auto">${excerpt}</small></span></button>`
}

/** Marks whole words, as they were searched for. */
function highlightSnip189(excerpt: string): Markup[] {
  const words = new Set(wordsOf103(chatSearch()).filter((word) => word.length > 1))
  return excerpt
    .split(/([^\p{L}\p{N}]+)/u)
    .map((run) => (words.has(run.toLowerCase()) ? html`<mark>${run}</mark>` : html`${run}`))
}
