import { writeInComposer } from '#chats/composer'
import { late } from '#core/late'
import type { Idea } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { actionRow, settingGroup } from '#kit/setting-rows'
import { change } from '#memory/changes'
import { composeBuild105, createIdea105, deleteIdea105, markRead105, setFeedback105 } from '#memory/ideas'
import {
  dayWord,
  emptyLine,
  firstOf,
  line,
  lineForm,
  listTop,
  recordButton,
  showMore,
  startAnew,
  takeLine,
} from '#memory/record-list'
import { holdsWords, searchForm, searchWords } from '#rules/words'

const ideas = ['ideas105'] as const
const fewEnough = 8
const feedbacks = { like: 'liked', dislike: 'not for me', '': '' }

let open: string | null = null
let query = ''

/** Opens it with the next drawing. */
export function showIdea(id: string): void {
  open = id
}

export function draw(): Markup {
  const words = searchWords(query)
  const all = state.ideas105.list
  const wanted = all.filter(
    ({ title, body }) => words.length === 0 || holdsWords(searchForm(`${title} ${body}`), words),
  )
  return html`
    <p class="setting-note">Ideas from your chats, to come back to. Building one draws up a plan first; nothing builds without your go-ahead.</p>
    ${lineForm({ submit: 'addIdea', id: '', label: 'A new idea…', button: 'Add idea' })}
    ${all.length > fewEnough && listTop({ id: 'ideaSearch105', query, label: 'Search ideas', placeholder: 'Search ideas…' })}
    <div id="ideasList105" class="record-part">
      ${
        settingGroup('Ideas', firstOf(wanted, ideaRow)) ??
        emptyLine(
          query
            ? `No idea has “${query}”.`
            : 'No ideas yet — add one above, or save one from a chat (“save this as an idea”) and it will show up here.',
        )
      }
    </div>`
}

function ideaRow(idea: Idea): Markup {
  const { id, title, status, feedback, createdAt } = idea
  const about = line(status, feedbacks[feedback], dayWord(createdAt))
  return html`<div data-key="idea ${id}">${actionRow({ title, about, press: 'openIdea', id })}${id === open && drawIdea(idea)}</div>`
}

function drawIdea({ id, body, feedback }: Idea): Markup {
  return html`<div class="record-detail">
    ${body && html`<p class="as-written" dir="auto">${body}</p>`}
    <div class="setting-buttons">
      ${recordButton('Build this idea', 'buildIdea', id, 'primary')}
      ${recordButton(feedback === 'like' ? '✓ Like' : 'Like', 'like', id)}
      ${recordButton(feedback === 'dislike' ? '✓ Not for me' : 'Not for me', 'dislike', id)}
      ${recordButton('Delete', 'deleteIdea', id, 'danger')}
    </div>
  </div>`
}

/** It may have gone in another tab. */
const on = (act: (idea: Idea) => unknown) => (id: string) => {
  const idea = state.ideas105.list.find((one) => one.id === id)
  return idea && act(idea)
}

export const presses = {
  more: showMore,
  addIdea(_: string, form: HTMLElement) {
    const title = takeLine(form)
    if (title && change(ideas, 'Idea saved', () => createIdea105(state.ideas105, { title }, Date.now()))) {
      ;(form as HTMLFormElement).reset()
    }
  },
  openIdea: on((idea) => {
    open = open === idea.id ? null : idea.id
    if (idea.status === 'new') {
      markRead105(idea)
      save()
    }
  }),
  like: on((idea) => change(ideas, 'Idea marked', () => setFeedback105(idea, 'like'))),
  dislike: on((idea) => change(ideas, 'Idea marked', () => setFeedback105(idea, 'dislike'))),
  buildIdea: on((idea) => {
    idea.status = 'building'
    save()
    late.closeSettings76?.()
    writeInComposer(composeBuild105(idea))
  }),
  deleteIdea: on((idea) => change(ideas, `“${idea.title}” deleted`, () => deleteIdea105(state.ideas105, idea.id))),
}

export const inputs = {
  search(text: string) {
    query = text
    startAnew()
  },
}

export function closed(): void {
  open = null
  query = ''
  startAnew()
}
