/*
 * Draws the list of ideas, with a form under the one that is open, and carries out what is pressed
 * there. Buttons carry the name of a press and an id, and the idea is looked up again by that id
 * when the press arrives. Most edits go through change, while marking as read and building save
 * directly. The open id and the search live in this module between drawings until closed resets
 * them. What was typed into an open form is saved before another idea opens, before publishing and
 * on closing.
 */
import { takeToChat } from '#chats/chat'
import type { Idea } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { copyText } from '#kit/clipboard'
import { confirmDlg132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { onPresses, swallowClick } from '#kit/presses'
import { actionRow, settingGroup } from '#kit/setting-rows'
import { change } from '#memory/change-with-undo'
import { publicAddress, publishIdea, stillPublic, unpublishIdea } from '#memory/goals/idea-publishing'
import {
  composeBuild105,
  createIdea105,
  deleteIdea105,
  longest,
  markRead105,
  mostIdeas,
  setFeedback105,
  writeIdea,
} from '#memory/goals/ideas'
import { formFor, isWriting, keptAsDrawn, taken, writtenIn } from '#memory/notes/half-written'
import { mayHoldOthers } from '#memory/of-others'
import {
  dayWord,
  emptyLine,
  firstOf,
  line,
  lineForm,
  listSearch,
  listTop,
  recordButton,
  showMore,
  takeLine,
} from '#memory/record-list'

const ideas = ['ideas105'] as const
/**
 * The search field appears from the ninth idea on.
 */
const fewEnough = 8
const formId = 'ideaForm105'
const feedbacks = { like: 'liked', dislike: 'not for me', '': '' }

let open: string | null = null
const search = listSearch()

/** Opens it with the next drawing. */
export function showIdea(id: string): void {
  open = id
}

export function draw(): Markup {
  const all = state.ideas105.list
  const wanted = all.filter(({ title, body }) => search.holds(`${title} ${body}`))
  return html`
    <p class="setting-note">Ideas from your chats, to come back to. Building one draws up a plan first; nothing builds without your go-ahead.</p>
    ${lineForm({ submit: 'addIdea', id: '', label: 'A new idea…', button: 'Add idea' })}
    ${all.length > 0 && html`<p class="setting-note" id="ideasSwipe105">Swipe an idea right to keep it, left to pass on it — or use the buttons.</p>`}
    ${all.length > fewEnough && listTop({ id: 'ideaSearch105', query: search.query, label: 'Search ideas', placeholder: 'Search ideas…' })}
    <div id="ideasList105" class="record-part">
      ${
        settingGroup('Ideas', firstOf(wanted, ideaRow, open)) ??
        emptyLine(
          search.query
            ? `No idea has “${search.query}”.`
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

function drawIdea(idea: Idea): Markup {
  const { id, feedback, status, rejectReason, publishedAt } = idea
  const { title, body } = keptAsDrawn(formFor(formId, id), idea)
  // Decides between the link buttons and Publish. It turns empty 90 days after publishing even if
  // nobody took the idea back, and then Publish is offered again.
  const address = publicAddress(idea)
  return html`<form class="record-detail" id="${formId}" data-submit="saveIdea" data-id="${id}">
    ${status === 'rejected' && rejectReason && html`<p class="record-due" dir="auto">${rejectReason}</p>`}
    <input class="input" name="title" maxlength="${longest.title}" value="${title}" aria-label="Title of this idea" autocomplete="off" dir="auto" required />
    <textarea class="input" name="body" rows="4" maxlength="${longest.body}" placeholder="More about it…" aria-label="More about this idea" dir="auto">${body}</textarea>
    ${address && html`<p class="setting-note">Everybody who has its link can read it as it was on ${dayWord(publishedAt)}.</p>`}
    <div class="setting-buttons">
      <button class="button primary">Save</button>
      ${recordButton('Build this idea', 'buildIdea', id)}
      ${recordButton(feedback === 'like' ? '✓ Like' : 'Like', 'like', id)}
      ${recordButton(feedback === 'dislike' ? '✓ Not for me' : 'Not for me', 'dislike', id)}
      ${
        address
          ? html`<a class="button" href="${address}" target="_blank" rel="noopener noreferrer">Open link</a>
      ${recordButton('Copy link', 'copyLink', id)} ${recordButton('Take it back', 'unpublishIdea', id)}`
          : recordButton('Publish…', 'publishIdea', id)
      }
      ${recordButton('Delete', 'deleteIdea', id, 'danger')}
    </div>
  </form>`
}

/** It may have gone in another tab. */
const on = (act: (idea: Idea) => unknown) => (id: string) => {
  // Looked up at each press instead of being kept from the drawing; when the idea is gone, the
  // press does nothing.
  const idea = state.ideas105.list.find((one) => one.id === id)
  return idea && act(idea)
}

export const presses = {
  more: showMore,
  addIdea(_: string, form: HTMLElement) {
    const title = takeLine(form)
    if (!title) return
    // Set while the change runs and read afterwards. That is why the label is a function: whether
    // there is an idea to announce isn't known before.
    let made: Idea | null = null
    const isKept = change(
      ideas,
      () => (made ? 'Idea saved' : ''),
      () => {
        made = createIdea105(state.ideas105, { title }, Date.now())
      },
    )
    // An empty line was turned away above, so null here means a full list in which no idea could
    // make way. The field is cleared only after a kept idea; otherwise the typed words stay.
    if (!made) notify20('action', `There is room for ${mostIdeas} ideas — delete one first.`)
    else if (isKept) (form as HTMLFormElement).reset()
  },
  openIdea: on((idea) => {
    // Read before saving, because saveIdea sets open to null. Without it, a press on the row of an
    // open idea with unsaved words would save it and open it again at once.
    const before = open
    saveOpenIdea()
    open = before === idea.id ? null : idea.id
    // Asked here as well as in markRead105, so that an idea already read causes no needless save.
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
    const text = [idea.title, idea.body].filter(Boolean).join('\n\n')
    // The text goes along as a second argument only when mayHoldOthers says yes; otherwise the
    // empty spread leaves that argument out.
    takeToChat(composeBuild105(idea), ...(mayHoldOthers(`Idea ${text}`) ? [text] : []))
  }),
  saveIdea: on((idea) => {
    const form = formFor(formId, idea.id)
    if (!form) return
    const texts = { title: writtenIn(form, 'title', idea.title), body: writtenIn(form, 'body', idea.body) }
    // The label is built before the texts are written. A blanked title shows the old one, which is
    // also what writeIdea keeps.
    change(ideas, `“${texts.title.trim() || idea.title}” saved`, () => writeIdea(idea, texts))
    taken(form)
    open = null
  }),
  publishIdea: on(async ({ id }) => {
    // Saved first, so that the public copy holds the words just typed. Saving closes the form, so
    // the idea is opened again on the next line.
    saveOpenIdea()
    open = id
    const question = 'Everybody who has the link can then read it, for 90 days. You can take it back at any time.'
    if (!(await confirmDlg132('Publish this idea?', question, 'Publish', 'primary'))) return
    // Gets the id and not the idea, since the list may have changed while the question stood open.
    const trouble = await publishIdea(id)
    if (trouble) notify20('action', trouble)
    else await copyLink(id, 'Published, and its link is copied.', 'Published.')
  }),
  copyLink: (id: string) => copyLink(id, 'Link copied.', 'The link could not be copied.'),
  async unpublishIdea(id: string) {
    // Also true for an idea that is gone or was not public, so the good news covers those cases
    // too.
    notify20('action', (await unpublishIdea(id)) ? 'Nobody else can read it any more.' : stillPublic)
  },
  /** What is public goes first: it would stay there without anything that leads to it. */
  deleteIdea: on(async ({ id }) => {
    if (!(await unpublishIdea(id))) return void notify20('action', stillPublic)
    // Looked up again, as the idea may have gone while the server was asked.
    const idea = state.ideas105.list.find((one) => one.id === id)
    if (idea) change(ideas, `“${idea.title}” deleted`, () => deleteIdea105(state.ideas105, id))
  }),
}

async function copyLink(id: string, copied: string, otherwise: string): Promise<void> {
  const idea = state.ideas105.list.find((one) => one.id === id)
  notify20('action', idea && (await copyText(publicAddress(idea))) ? copied : otherwise)
}

/** Whoever goes on to something else without a press on Save has written all the same. */
function saveOpenIdea(): void {
  // Has to run while open still names the idea, because both the form and the press are found by
  // that id.
  if (open && isWriting(formFor(formId, open))) presses.saveIdea(open)
}

/**
 * The limits themselves still count: 60 across, 30 up or down, 500 ms.
 */
const swipe = { far: 60, drift: 30, time: 500 }
const swiping = new WeakSet<HTMLElement>()

/** To the right it is liked, to the left it is not. */
export function opened(body: HTMLElement): void {
  // One listener for each body. With two, a swipe would call like twice, and setFeedback105 takes
  // the same word back the second time. The set is weak, so it doesn't hold on to bodies that are
  // gone.
  if (swiping.has(body)) return
  swiping.add(body)
  onPresses(body, ({ target }) => {
    // A press that starts outside the row of an idea, such as in the open form, is not followed.
    const id = (target as Element).closest<HTMLElement>('[data-press="openIdea"]')?.dataset.id
    if (!id) return null
    return {
      end({ right, down, time }) {
        if (Math.abs(right) < swipe.far || Math.abs(down) > swipe.drift || time > swipe.time) return
        // Keeps the swipe from also counting as a press on the row, which would open or close the
        // idea.
        swallowClick()
        presses[right > 0 ? 'like' : 'dislike'](id)
      },
    }
  })
}

export const inputs = {
  search: search.set,
}

export function closed(): void {
  // Before open is cleared, or the unsaved words could no longer be found.
  saveOpenIdea()
  open = null
  search.set()
}
