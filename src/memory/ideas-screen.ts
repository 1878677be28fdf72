/*
 * Shows ideas as a list in which one at a time can be unfolded to its text and buttons. A press or
 * a swipe comes in with an id, finds the idea in state.ideas105 and changes it, mostly through
 * change. Building differs: it saves the new status, closes the settings and hands the text to the
 * composer. The unfolded id and the query are kept in this module, so they outlast a redraw and
 * are reset by closed.
 */
import { writeInComposer } from '#chats/composer'
import { late } from '#core/late'
import type { Idea } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { onPresses, swallowClick } from '#kit/presses'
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
import { APP_ORIGIN } from '#relay/deployment'
import { holdsWords, searchForm, searchWords } from '#rules/words'

const ideas = ['ideas105'] as const
const fewEnough = 8
const feedbacks = { like: 'liked', dislike: 'not for me', '': '' }

/**
 * One id and not a set, so unfolding an idea folds the one before it.
 */
let open: string | null = null
let query = ''

/** Opens it with the next drawing. */
export function showIdea(id: string): void {
  open = id
}

export function draw(): Markup {
  const words = searchWords(query)
  const all = state.ideas105.list
  // A query without any search words lets all ideas through. Otherwise title and body are searched
  // as one text.
  const wanted = all.filter(
    ({ title, body }) => words.length === 0 || holdsWords(searchForm(`${title} ${body}`), words),
  )
  return html`
    <p class="setting-note">Ideas from your chats, to come back to. Building one draws up a plan first; nothing builds without your go-ahead.</p>
    ${lineForm({ submit: 'addIdea', id: '', label: 'A new idea…', button: 'Add idea' })}
    ${all.length > 0 && html`<p class="setting-note" id="ideasSwipe105">Swipe an idea right to keep it, left to pass on it — or use the buttons.</p>`}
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

/**
 * The link needs both the published status and a shareId. Without an APP_ORIGIN it leads to the
 * origin of the page itself.
 */
function drawIdea({ id, body, feedback, status, shareId, rejectReason }: Idea): Markup {
  return html`<div class="record-detail">
    ${status === 'rejected' && rejectReason && html`<p class="record-due" dir="auto">${rejectReason}</p>`}
    ${body && html`<p class="as-written" dir="auto">${body}</p>`}
    <div class="setting-buttons">
      ${recordButton('Build this idea', 'buildIdea', id, 'primary')}
      ${recordButton(feedback === 'like' ? '✓ Like' : 'Like', 'like', id)}
      ${recordButton(feedback === 'dislike' ? '✓ Not for me' : 'Not for me', 'dislike', id)}
      ${status === 'published' && shareId && html`<a class="button" href="${APP_ORIGIN || location.origin}/share/${shareId}" target="_blank" rel="noopener noreferrer">Open link</a>`}
      ${recordButton('Delete', 'deleteIdea', id, 'danger')}
    </div>
  </div>`
}

/** It may have gone in another tab. */
const on = (act: (idea: Idea) => unknown) => (id: string) => {
  // Found anew for each press, because the drawn row may be older than the list. Without a match
  // nothing is called.
  const idea = state.ideas105.list.find((one) => one.id === id)
  return idea && act(idea)
}

export const presses = {
  more: showMore,
  addIdea(_: string, form: HTMLElement) {
    const title = takeLine(form)
    // The field is emptied only when change reports success, so after a failure the typed title is
    // still there.
    if (title && change(ideas, 'Idea saved', () => createIdea105(state.ideas105, { title }, Date.now()))) {
      ;(form as HTMLFormElement).reset()
    }
  },
  openIdea: on((idea) => {
    // A second press on the same row folds it again.
    open = open === idea.id ? null : idea.id
    // Saving is needed only for the first look, when the status really changes.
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
    // The call is skipped while nothing has been set there; the text is written into the composer
    // either way.
    late.closeSettings76?.()
    writeInComposer(composeBuild105(idea))
  }),
  deleteIdea: on((idea) => change(ideas, `“${idea.title}” deleted`, () => deleteIdea105(state.ideas105, idea.id))),
}

const swipe = { far: 60, drift: 30, time: 500 }
/**
 * Remembers which bodies already have their listener, without keeping removed ones in memory.
 */
const swiping = new WeakSet<HTMLElement>()

/** To the right it is liked, to the left it is not. */
export function opened(body: HTMLElement): void {
  // Another listener on the same body would mark the idea twice for one swipe, and the second mark
  // would undo the first.
  if (swiping.has(body)) return
  swiping.add(body)
  onPresses(body, ({ target }) => {
    const id = (target as Element).closest<HTMLElement>('[data-press="openIdea"]')?.dataset.id
    if (!id) return null
    return {
      end({ right, down, time }) {
        // Distances are compared without their sign, so left and right, up and down have the same
        // limits. A swipe of 60 across in 500 ms counts, one of 59 doesn't.
        if (Math.abs(right) < swipe.far || Math.abs(down) > swipe.drift || time > swipe.time) return
        // Without this the same movement could also unfold the row.
        swallowClick()
        // The sign is enough here: anything nearer than 60 has been turned away, so right can't be
        // 0.
        presses[right > 0 ? 'like' : 'dislike'](id)
      },
    }
  })
}

export const inputs = {
  search(text: string) {
    query = text
    startAnew()
  },
}

export function closed(): void {
  // These variables outlive the screen, so without the reset the next visit would begin with the
  // old idea unfolded and the old search in place.
  open = null
  query = ''
  startAnew()
}
