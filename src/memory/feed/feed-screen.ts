/*
 * Draws the Feed screen from state.feed104 and carries out what is pressed, typed or switched on
 * it. Besides the saved state, draw uses a few module variables that last for one visit: the order
 * of the notes, the search and which forms are open. Small changes are saved by the handlers
 * themselves, while changing, dismissing and skipping go through change together with words for
 * the user. opened comes first, as it fixes the order of the visit. closed comes last: it keeps a
 * half-written note, clears those variables and marks the notes as seen.
 */
import { repaint } from '#core/shows'
import './feed.late.css'
import { takeToChat } from '#chats/chat'
import { late } from '#core/late'
import type { FeedDraft, FeedPost } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { type Options, rowWithButton, settingGroup, switchRow, textRow } from '#kit/setting-rows'
import { change } from '#memory/change-with-undo'
import {
  dismissPost,
  longest,
  MAX_BRIEF104,
  movePost104,
  orderPosts104,
  postsForVisit104,
  saveBrief104,
  seedIntroPosts104,
  updatePost104,
} from '#memory/feed/feed'
import { deliverQueueItem104, findSuggestions } from '#memory/feed/feed-pass'
import { isWriting, lackOfNotes, regenerateFeed104, stopWriting, turnFeed } from '#memory/feed/feed-writing'
import { scaffoldName, shownDrafts, skipQueue104 } from '#memory/feed/suggestions'
import { dayInWords } from '#memory/log/days'
import { formFor, keptAsDrawn, taken, writtenIn } from '#memory/notes/half-written'
import {
  dayWord,
  emptyLine,
  firstOf,
  line,
  listSearch,
  listTop,
  recordButton,
  showMore,
  startAnew,
  takeLine,
} from '#memory/record-list'
import { holdsWordsOfFile } from '#memory/records-for-question'
import { hostOf, safeHref } from '#render/links'
import { deliveryFormats, SKIP_REASONS104 } from '#rules/records/life-records'
import { shorten } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'

/**
 * Tells change which part of the state is touched. Handlers that don't go through change call save
 * themselves.
 */
const feedOnly = ['feed104'] as const

/**
 * Pairs of value and label for choice. A select starts with its first option, so Accept without a
 * choice sends plain text, which is also what chosen falls back to.
 */
const formats = [
  ['text', 'Send as a message'],
  ['options', 'Send with reply buttons'],
  ['letter', 'Send as a letter'],
  ['widget', 'Send as a widget'],
] as const

/**
 * The values have to be among SKIP_REASONS104, or chosen would put not_useful_now in their place.
 */
const reasons = [
  ['not_useful_now', 'Not useful'],
  ['already_handled', 'Already handled'],
  ['moot', 'No longer applies'],
  ['preferences', 'I do not want this kind'],
  ['unconfirmed', 'Not sure it is right'],
] as const

/**
 * The keys are the answers of lackOfNotes, by which statusLine picks its sentence.
 */
const lacks = {
  material: 'There is nothing to write from yet. Say above what the Feed should write about, or keep a goal.',
  model: 'No new notes just now — your model has not answered. Tap "Write new notes" to try again.',
  news: 'No new notes just now — nothing new was found. Tap "Write new notes" to try again.',
}

/** The order in which this visit has found the notes. */
let visit: string[] = []
/**
 * Set by a press on Edit. The form also stands open without it, as long as there is neither a
 * brief nor a sign that the question was seen.
 */
let isEditing = false
/** The notes below are what most come for. */
const fewDrafts = 1
/** So few are seen at a glance. */
const fewEnough = 4
/**
 * The form is drawn with this id, and formFor and the focus in presses.change find it by the same
 * one.
 */
const formId = 'feedPost104'
/** The note that is being changed. */
let changed: string | null = null
/**
 * Lives outside draw, so the query lasts from one paint to the next.
 */
const search = listSearch()
/**
 * Concerns the suggestions only. The notes have their own way of showing more, through firstOf.
 */
let areAllShown = false

/**
 * The switch stands at the top while the Feed is off and below the notes while it's on. The tools
 * are left out as long as the brief is being asked for.
 */
export function draw(): Markup {
  const { feed104: feed } = state
  // The search narrows only what is drawn. The whole list is still needed: its ends decide which
  // move buttons rest, and its length whether there is a search field, which must not vanish when
  // five notes come down to one match.
  const all = postsForVisit104(feed, visit, Date.now())
  const notes = all.filter(({ title, body }) => search.holds(`${title} ${body}`))
  const none = search.query ? `No note has “${search.query}”.` : 'No notes yet.'
  return html`
    <p class="setting-note">Short notes written for you. New notes appear here quietly — nothing buzzes you and nothing drops into a chat. Love the ones you like; skip the ones you do not want and say why.</p>
    ${feed.isOff && drawSwitch()}
    ${drawInstructions()}
    ${!isAsking() && drawTools()}
    ${drawSuggestions(shownDrafts(feed))}
    <section class="setting-group" data-key="notes">
      <h2>Notes</h2>
      ${all.length > fewEnough && listTop({ id: 'feedSearch104', query: search.query, label: 'Search notes', placeholder: 'Search notes…' })}
      <div class="feed-notes" id="feedPosts104">${notes.length > 0 ? firstOf(notes, (note) => drawNote(note, all)) : emptyLine(none)}</div>
    </section>
    ${!feed.isOff && drawSwitch()}
    ${drawUnwanted()}`
}

/**
 * During writing the first button is disabled and the second one turns into Stop, so a run can be
 * ended but no other begun from here.
 */
function drawTools(): Markup {
  return html`<div class="feed-tools" data-key="tools">
    <div class="setting-buttons">
      <button type="button" id="feedRegen104" class="button" data-press="write" ${isWriting() && html`disabled`}>${isWriting() ? 'Writing…' : 'Write new notes'}</button>
      ${isWriting() ? recordButton('Stop', 'stop', '', 'quiet') : recordButton('Check for suggestions', 'check', '', 'quiet')}
    </div>
    <p class="setting-note" role="status">${statusLine()}</p>
  </div>`
}

/** What it is to be about is asked first. */
const isAsking = () => isEditing || !(state.feed104.brief || state.feed104.briefAck173)

/** While it's off that is the first thing to be read. */
function drawSwitch(): Markup | null {
  const { isOff } = state.feed104
  const about = isOff
    ? 'Off: nothing is written or suggested unless you ask for it'
    : 'Once a day, when your model has nothing else to do'
  // The switch shows the opposite of what is stored: isOff is kept, but the row is on when the
  // Feed is. changes.isOn takes the answer.
  return settingGroup('', [
    switchRow({ title: 'Notes and suggestions by themselves', about, name: 'isOn', on: !isOff }),
  ])
}

/**
 * Has three shapes. Once the question was seen and no form is open, it's one row with the brief
 * cut to 160. A brief that was never confirmed is shown whole, with Edit and Got it. In the
 * remaining cases it's the form.
 */
function drawInstructions(): Markup | null {
  const { brief, briefAck173 } = state.feed104
  const head = 'Prompt instructions'
  const edit = { label: 'Edit', about: 'the prompt instructions', press: 'edit', id: 'brief' }
  if (!isAsking() && briefAck173) {
    const about = brief ? shorten(brief, 160) : 'No instructions yet — tap Edit to write what the Feed should cover.'
    return settingGroup('', [rowWithButton(textRow({ title: head, about }), edit)])
  }
  const help = html`<p class="setting-note">Your feed is powered by the instructions below. Any edits that you make to this prompt will apply to future posts on the feed.</p>`
  // It may have been said in a chat.
  if (!isAsking())
    return html`<section class="setting-group feed-brief" data-key="brief">
      <h2>${head}</h2>
      ${help}
      <p class="as-written" dir="auto">${brief}</p>
      <div class="setting-buttons">${recordButton('Edit', 'edit', 'brief')}${recordButton('Got it', 'leaveBrief', '', 'quiet')}</div>
    </section>`
  // Save has no press of its own. It submits the form, whose data-submit names the handler, and
  // that handler gets the form to read the text from.
  return html`<form class="setting-group feed-brief" data-key="brief" data-submit="saveBrief">
    <h2>${head}</h2>
    ${help}
    <textarea class="input" id="feedBrief104" name="text" maxlength="${MAX_BRIEF104}" rows="3" dir="auto" aria-label="Feed brief" placeholder="What should the Feed write about?">${brief}</textarea>
    <p class="setting-note">Vexora looks it up on the web and writes short notes, each with its source. Your goals and what you have told Vexora count too; temporary chats never do.</p>
    <div class="setting-buttons"><button class="button primary">Save</button>${recordButton('Cancel', 'leaveBrief', '', 'quiet')}</div>
  </form>`
}

function drawSuggestions(drafts: readonly FeedDraft[]): Markup | null {
  // The button that looks again isn't there yet.
  if (drafts.length === 0 && isAsking()) return null
  // With four drafts one is drawn and the button says “Show 3 more”. With none the difference is
  // -1, so the button is tied to more than 0.
  const more = areAllShown ? 0 : drafts.length - fewDrafts
  return html`<section class="setting-group" data-key="suggestions">
    <h2>Suggestions for you</h2>
    <p class="setting-note">${
      drafts.length > 0
        ? 'Notes Vexora prepared from your goals and tracked items. Accept one to have it sent to your chat, or skip it and say why.'
        : isWriting()
          ? 'Nothing waiting.'
          : 'Nothing waiting — tap "Check for suggestions" to look again.'
    }</p>
    <div class="feed-notes">
      ${drafts.slice(0, areAllShown ? drafts.length : fewDrafts).map(drawDraft)}
      ${more > 0 && html`<div>${recordButton(`Show ${more} more`, 'allDrafts', '', 'quiet')}</div>`}
    </div>
  </section>`
}

/**
 * Each button shares a div with its select, because chosen looks for the select in the button's
 * parent. Apart from each other, the press would get the default whatever was picked.
 */
function drawDraft({ id, title, body }: FeedDraft): Markup {
  return html`<article class="feed-note" data-key="${id}">
    <h3 dir="auto">${title}</h3>
    <p dir="auto">${body}</p>
    <div class="feed-choice">${recordButton('Accept', 'accept', id)}${choice('How to send it', formats)}</div>
    <div class="feed-choice">${recordButton('Skip', 'skip', id)}${choice('Why skip it', reasons)}</div>
  </article>`
}

function choice(label: string, options: Options): Markup {
  return html`<select class="row-choice" aria-label="${label}">${options.map(([value, name]) => html`<option value="${value}">${name}</option>`)}</select>`
}

/**
 * Takes the whole list as well, for the ends. In a search the only match may therefore have both
 * move buttons, as it still has neighbours in the full list.
 */
function drawNote(note: FeedPost, all: readonly FeedPost[]): Markup {
  const { id, title, body, why, page, seen, loved, at, deadline, kind } = note
  // changed holds a single id, so no more than one note is drawn as a form.
  if (id === changed) return drawForm(note)
  // The address belongs to a page of the web, so it goes through safeHref before it becomes a
  // link. Where that gives nothing, the link and the dot behind it are left out.
  const address = safeHref(page?.url)
  return html`<article class="feed-note" data-key="${id}">
    <h3 dir="auto">${title}${!seen && html` <mark>new</mark>`}</h3>
    <p class="as-written" dir="auto">${body}</p>
    <small>${address && html`<a href="${address}" target="_blank" rel="noopener noreferrer" title="${page?.title}">${hostOf(address)}</a> · `}${line(why, deadline && `by ${dayInWords(deadline)}`, kind !== 'intro' && dayWord(at), holdsWordsOfFile(title) && 'from a backup that may be somebody else’s')}</small>
 ${
   kind === 'intro'
     ? html`<div>${recordButton('Got it', 'dismiss', id)}</div>`
     : html`<div class="setting-buttons">
      <button type="button" class="button" data-press="love" data-id="${id}" aria-pressed="${String(loved)}">${loved ? '♥ Loved' : '♡ Love'}</button>
      ${recordButton('Discuss', 'discuss', id)}
      ${recordButton('Not for me', 'dismiss', id)}
      <span class="feed-icons"><button type="button" class="icon-button" data-press="change" data-id="${id}" title="Change" aria-label="Change “${title}”">${icon('edit')}</button>
      ${moveButton('up', '↑', note, note === all[0])}${moveButton('down', '↓', note, note === all.at(-1))}</span>
    </div>`
 }
  </article>`
}

/**
 * The form may be on the screen already, with words in it that aren't saved. So it is handed over
 * beside the note when the values to draw are picked.
 */
function drawForm(note: FeedPost): Markup {
  const { title, body, deadline } = keptAsDrawn(formFor(formId, note.id), note)
  // The key differs from the bare id that the note has when it is drawn to be read.
  return html`<form class="feed-note" id="${formId}" data-key="change ${note.id}" data-submit="savePost" data-id="${note.id}">
    <input class="input" name="title" maxlength="${longest.title}" value="${title}" aria-label="Title of this note" autocomplete="off" dir="auto" required />
    <textarea class="input" name="body" rows="5" maxlength="${longest.body}" aria-label="Text of this note" dir="auto" required>${body}</textarea>
    <label class="field">To be done by<input class="input" type="date" name="deadline" value="${deadline}" /></label>
    <div class="setting-buttons"><button class="button primary">Save</button>${recordButton('Cancel', 'leavePost', note.id, 'quiet')}</div>
  </form>`
}

/**
 * A note that stands alone is first and last at once, so both of its buttons rest.
 */
function moveButton(way: 'up' | 'down', sign: string, { id, title }: FeedPost, isAtEnd: boolean): Markup {
  return html`<button type="button" class="icon-button" data-press="${way}" data-id="${id}" title="Move ${way}" aria-label="Move “${title}” ${way}" ${isAtEnd && html`disabled`}>${sign}</button>`
}

/**
 * The first case that holds is told. A lack comes before the time of the last notes, or an older
 * success would hide that the latest try brought nothing.
 */
function statusLine(): string {
  const { lastGen, isOff, posts } = state.feed104
  const lack = lackOfNotes()
  if (isWriting()) return 'New notes come as soon as your model has nothing else to do.'
  if (lack) return lacks[lack]
  if (!lastGen)
    return posts.length > 0
      ? 'Your Feed has notes — tap "Write new notes" to add more.'
      : 'No notes in your Feed yet — tap "Write new notes".'
  // A day after the last notes, but not earlier than now: if they are three days old, that sum
  // lies two days back and the present moment is taken. It stays an estimate because the pass also
  // waits for a quiet chat, a usable network and fewer than eight unread notes.
  const next = `next check around ${dayWord(Math.max(lastGen + DAY_MS, Date.now()))} (an estimate, not a promise).`
  return line(`Last notes written ${dayWord(lastGen)}`, !isOff && next)
}

/** What was hidden for good has its way back here. */
function drawUnwanted(): Markup | null {
  // Muted kinds are kept by id and need scaffoldName to be readable, while unwanted titles are
  // kept as they read. Hence the two presses, each for its own list.
  const { mutedScaffolds, unwanted } = state.feed104.taste
  const row = (title: string, press: string, id: string) =>
    rowWithButton(textRow({ title }), { label: 'Allow again', about: title, press, id })
  return settingGroup('What you do not want', [
    ...mutedScaffolds.map((id) => row(scaffoldName(id), 'unmute', id)),
    ...unwanted.map((title) => row(title, 'unhide', title)),
  ])
}

/** It may have gone in another tab. */
const on = (act: (post: FeedPost) => unknown) => (id: string) => {
  // Looked up at the press and not when the button was drawn, so that act changes the note which
  // is in the state now. Without such a note nothing happens.
  const post = state.feed104.posts.find((one) => one.id === id)
  return post && act(post)
}

const draftOf = (id: string) => state.feed104.queue.find((draft) => draft.id === id)

/**
 * Reads the select beside the pressed button. A value that isn't in the list, or no select at all,
 * gives the default, so callers get one of the values they have named.
 */
function chosen<T extends string>(button: HTMLElement, values: readonly T[], otherwise: T): T {
  const value = button.parentElement?.querySelector('select')?.value
  return values.find((one) => one === value) ?? otherwise
}

/**
 * The order of this visit is dropped at once and taken again when the writing has ended, so that
 * new notes get a place in it.
 */
function write(): void {
  startAnew()
  visit = []
  void regenerateFeed104().then(takeOrder)
}

/**
 * The keys are the names that data-press and data-submit carry in the markup, so one can't be
 * renamed without the other. A handler gets the id from the element and, where it needs more, the
 * element itself.
 */
export const presses = {
  more: showMore,
  allDrafts() {
    areAllShown = true
  },
  write,
  stop: stopWriting,
  // Counts what is shown after the search, whether it is new or was waiting before. So the notice
  // says only that a check was made.
  check() {
    findSuggestions()
    const count = shownDrafts(state.feed104).length
    notify20('action', count > 0 ? 'Checked for suggestions.' : 'Nothing to suggest just now.')
  },
  edit() {
    isEditing = true
    // The field may not exist until the form has been painted, so the focus waits for this handler
    // to end.
    setTimeout(() => document.getElementById('feedBrief104')?.focus())
  },
  // Serves both Got it and Cancel. Having seen the question is remembered, so a Feed without a
  // brief stops asking and shows the row with Edit instead.
  leaveBrief() {
    isEditing = false
    state.feed104.briefAck173 = true
    save()
  },
  // New notes are written at once only if the text has changed and isn't empty. Clearing the brief
  // is saved and starts nothing.
  saveBrief(_: string, form: HTMLElement) {
    const isChanged = saveBrief104(state.feed104, takeLine(form))
    isEditing = false
    state.feed104.briefAck173 = true
    save()
    if (isChanged && state.feed104.brief) write()
  },
  love: on((post) => {
    // A second press takes it back. tasteSummary104 lists the loved notes by title as liked
    // topics.
    post.loved = !post.loved
    save()
  }),
  discuss: on((post) => {
    const { title, body, page } = post
    post.seen = true
    save()
    // The empty part at the end leaves a line break after the note, where the user can go on
    // writing. Only undefined is filtered out, for a note without a page; dropping every empty
    // part would take that line break too.
    const words = [`About this note: “${title}”`, body, page?.url, ''].filter((part) => part !== undefined)
    // It was written from pages of the web.
    takeToChat(words.join('\n'), title, body)
  }),
  // The open note is saved before the new id is set. The other way round, savePost would look for
  // a form of the new note, pass over the old one and leave changed at null.
  change(id: string) {
    savePostOnTheWay()
    changed = id
    setTimeout(() => document.querySelector<HTMLElement>(`#${formId} textarea`)?.focus())
  },
  // Nothing is written to the note, and without an id savePostOnTheWay has nothing to do later
  // either.
  leavePost() {
    changed = null
  },
  savePost: on((post) => {
    const form = formFor(formId, post.id)
    changed = null
    // Without its form on the page there is nothing to read, and the note stays as it was.
    if (!form) return
    const names = ['title', 'body', 'deadline'] as const
    const texts = Object.fromEntries(names.map((name) => [name, writtenIn(form, name, post[name])]))
    // Going on to another note or closing the screen also ends here, so an untouched form must not
    // be told as “Note changed”.
    if (names.every((name) => texts[name] === post[name])) return
    change(feedOnly, 'Note changed', () => updatePost104(post, texts))
    taken(form)
  }),
  dismiss: on((post) => {
    // An intro isn't about any topic, so its words promise nothing about later notes.
    const words = post.kind === 'intro' ? 'Note hidden' : 'Hidden: less like this from now on'
    change(feedOnly, words, () => dismissPost(state.feed104, post.id))
  }),
  up: (id: string) => move(id, -1),
  down: (id: string) => move(id, 1),
  async accept(id: string, button: HTMLElement) {
    const draft = draftOf(id)
    if (!draft) return
    // An empty answer means that it was sent, and the settings close. A sentence is shown as a
    // notice, and the screen stays open for another try.
    const trouble = await deliverQueueItem104(draft, chosen(button, deliveryFormats, 'text'))
    if (trouble) notify20('action', trouble)
    else late.closeSettings76?.()
  },
  skip(id: string, button: HTMLElement) {
    const draft = draftOf(id)
    if (!draft) return
    const why = chosen(button, SKIP_REASONS104, 'not_useful_now')
    let stopped: string[] = []
    // A function and not a text, because stopped is filled only when change runs the step below.
    // Put together beforehand, the words would be “Skipped” in every case.
    const tell = () => (stopped.length > 0 ? `No more of these: ${stopped.map(scaffoldName).join(', ')}` : 'Skipped')
    change(feedOnly, tell, () => {
      stopped = skipQueue104(state.feed104, draft, why)
    })
  },
  unmute(id: string) {
    const { taste } = state.feed104
    taste.mutedScaffolds = taste.mutedScaffolds.filter((one) => one !== id)
    save()
  },
  // The title itself serves as the id, so entries that read the same go together.
  unhide(title: string) {
    const { taste } = state.feed104
    taste.unwanted = taste.unwanted.filter((one) => one !== title)
    save()
  },
}

export const inputs = {
  search: search.set,
}

export const changes = {
  // Only the value on turns the Feed on; anything else turns it off.
  isOn: (value: string) => turnFeed(value === 'on'),
}

/** Whoever goes on to something else without a press on Save has written all the same. */
function savePostOnTheWay(): void {
  // savePost sets changed back to null, so a second call finds nothing to do.
  if (changed) presses.savePost(changed)
}

/** It moves where it is seen, and stays there. */
function move(id: string, step: -1 | 1): void {
  const { feed104: feed } = state
  // The step is counted in the order that this visit shows. If movePost104 reports no move,
  // neither the visit nor the storage is touched.
  if (!movePost104(feed, postsForVisit104(feed, visit, Date.now()), id, step)) return
  // Without this the next paint would go by the former order. From here on both names mean the
  // same array, so a change made in place to one shows in the other.
  visit = feed.order
  save()
}

/**
 * Keeps ids and not notes, so that a note can change during the visit without losing its place.
 */
function takeOrder(): void {
  visit = orderPosts104(state.feed104, Date.now()).map(({ id }) => id)
}

/**
 * The intro notes are put in before the order is taken, or it would lack them. It saves only when
 * some were added.
 */
export function opened(): void {
  if (seedIntroPosts104(state.feed104, Date.now())) save()
  takeOrder()
  repaint()
}

/** What stood there has been read. */
export function closed(): void {
  // Has to run while the form is still on the page, since the texts are read from it.
  savePostOnTheWay()
  isEditing = false
  areAllShown = false
  visit = []
  search.set()
  // Notes become seen on leaving and not on drawing, so “new” stays readable during the visit.
  // This takes in all unread ones, also those that a search kept from view, and saves only if
  // there were some.
  const unread = state.feed104.posts.filter(({ seen }) => !seen)
  for (const post of unread) post.seen = true
  if (unread.length > 0) save()
}
