/*
 * Draws the settings list of what is remembered and carries out what is pressed or edited there.
 * drawFacts builds the rows from the state and from two variables kept here: the fact that is
 * unfolded and whether the import form shows. Buttons name a handler in data-press and hand it a
 * string in data-id, which factPresses takes up; the recap box is handled by factChanges. Handlers
 * that alter facts or pieces go through change with the state keys concerned, while the recap is
 * saved with its chat.
 */
import { openMessageById103 } from '#chats/messages/go-to-message'
import { late } from '#core/late'
import type { FormerFact } from '#core/records'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { downloadText } from '#files/downloads'
import { chooseFile } from '#kit/choose-file'
import { copyText } from '#kit/clipboard'
import { confirmDlg132, promptSheet176 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { byId } from '#kit/page'
import { actionRow, rowText, rowWithButton, settingGroup } from '#kit/setting-rows'
import { change } from '#memory/change-with-undo'
import { contentWords, shared } from '#memory/facts/compare-facts'
import { clearMemory, deleteFact } from '#memory/facts/forget'
import {
  correctFact,
  exportedMemory,
  forgetPiece,
  type Imported,
  importFacts,
  type Piece,
  piecesAboutUser,
  toReadOver,
  whyNoFact,
} from '#memory/facts/remembered'
import { explainFact103, memorySourceWord76 } from '#memory/facts/why-known'
import { listFacts76 } from '#memory/memory'
import { dayWord, emptyLine, firstOf, line, type Search } from '#memory/record-list'
import { summaryOf } from '#models/long-talks/summed-up'
import { cut, shorten } from '#rules/text'

/** The fact whose origin is shown. */
let open: string | null = null
/**
 * Kept outside the drawing, so the form stays unfolded when the list is drawn again.
 */
let isImporting = false

/**
 * The state keys that go with any change to facts. Callers that also touch pieces or pending facts
 * add those keys themselves.
 */
const ofFacts = ['facts', 'factMeta72', 'formerFacts85'] as const

/**
 * Every group is narrowed by the same search. While one is running, import, recap and clearing are
 * left off, so that only matches are shown.
 */
export function drawFacts({ query, holds }: Search): (Markup | null)[] {
  const facts = listFacts76()
    .filter(({ text }) => holds(text))
    .reverse()
  const pieces = piecesAboutUser().filter(({ text }) => holds(text))
  // A former value that is believed again stands under the facts alone, by the same rule as in
  // formerForQuestion85.
  const former = state.formerFacts85.filter(({ t }) => !state.facts.includes(t) && holds(t))
  // Counts matches only, unlike the isEmpty further down, which looks at the whole memory whatever
  // the search.
  const isEmpty = facts.length + pieces.length + former.length === 0
  const rows = firstOf(facts, ({ text, source, date }) => {
    // The text itself is the id: handlers look a fact up by its exact wording, so it must be
    // passed whole, and only labels may be cut.
    const row = actionRow({
      title: text,
      about: line(memorySourceWord76(source), dayWord(date)),
      press: 'why',
      id: text,
    })
    const beside = rowWithButton(row, { label: 'Delete', about: `fact: ${cut(text, 80)}`, press: 'forget', id: text })
    return text === open ? html`<div data-key="open ${text}">${beside}${drawWhy(text)}</div>` : beside
  })
  return [
    isEmpty
      ? emptyLine(
          query
            ? `Nothing remembered for “${query}”.`
            : 'Nothing remembered yet — chat a little and I will keep what matters.',
        )
      : null,
    settingGroup('About you', pieces.map(pieceRow)),
    settingGroup('Facts', rows, query ? undefined : 'Press a fact to see where it came from, or to correct it.'),
    settingGroup(
      'No longer true',
      former.toReversed().map(formerRow),
      'Kept for questions about the past, such as “Where did I live before?”',
    ),
    ...(query ? [] : [drawTransfer(), drawRecap(), drawClear()]),
  ]
}

/**
 * A press hands over one string, so id and text travel together with a line break between them.
 * Neither may hold a line break of its own, since forgetPiece reads just the first two parts.
 */
function pieceRow({ id, text }: Piece): Markup {
  return rowWithButton(html`<div class="row">${rowText({ title: text })}</div>`, {
    label: 'Delete',
    about: cut(text, 80),
    press: 'forgetPiece',
    id: `${id}\n${text}`,
  })
}

/**
 * Uses the same press as a current fact, so deleteFact is given former values too. Either half of
 * the line below the title may be missing.
 */
function formerRow({ t, at, by }: FormerFact): Markup {
  const about = line(dayWord(at) && `Until ${dayWord(at)}`, by && `now: ${by}`)
  return rowWithButton(html`<div class="row">${rowText({ title: t, about })}</div>`, {
    label: 'Delete',
    about: cut(t, 80),
    press: 'forget',
    id: t,
  })
}

/**
 * Rows without a value are dropped: a fact that replaced nothing joins an empty list to '' and
 * shows no such row. "From" and "Last repeated" have words to fall back on and so stay. A chat
 * without a title appears as "New chat", and no chat at all as no row.
 */
function drawWhy(fact: string): Markup {
  const { source, firstLearned, lastReinforced, confidence, chat, replaced, replacedBy } = explainFact103(fact)
  const rows = [
    ['From', memorySourceWord76(source) || 'Nobody noted it'],
    ['First learned', dayWord(firstLearned)],
    ['Last repeated', dayWord(lastReinforced) || 'Not repeated yet'],
    ['Confidence', confidence],
    ['From chat', chat && (chat.title || 'New chat')],
    ['Took the place of', replaced.map(({ text }) => text).join('\n')],
    ['Was once replaced by', replacedBy],
  ].filter((row): row is [string, string] => Boolean(row[1]))
  // Close sends "why" with the same fact, which folds it up again.
  return html`<div id="factExplain103" class="record-detail">
    <dl>${rows.map(([name, value]) => html`<dt>${name}</dt><dd class="as-written" dir="auto">${value}</dd>`)}</dl>
    <div class="setting-buttons">
      <button type="button" class="button" data-press="correct" data-id="${fact}">Correct</button>
      ${chat && html`<button type="button" class="button" data-press="openSource" data-id="${fact}">Open that chat</button>`}
      <button type="button" class="button quiet" data-press="why" data-id="${fact}">Close</button>
    </div>
  </div>`
}

function drawTransfer(): Markup {
  return html`<section class="setting-group" data-key="transfer">
    <h2>Take it along</h2>
    <div class="setting-buttons">
      <button type="button" class="button" data-press="exportMemory">Export memory</button>
      <button type="button" class="button" data-press="showImport" aria-expanded="${String(isImporting)}">Import memory</button>
    </div>
    ${isImporting && drawImport()}
  </section>`
}

function drawImport(): Markup {
  // importMemory reads the box by its name, "text", and readFile fills it by its id, so both must
  // stay. The Import button has no type and therefore submits the form; the others need
  // type="button" so as not to.
  return html`<form class="setting-form memory-import" data-submit="importMemory">
    <p class="setting-note">Bring in what another assistant remembers about you — a JSON file with a facts list, or plain text, one fact per line. Facts already remembered are skipped, and your own words always outrank an import.</p>
    <textarea id="memoryImportText74" class="input" name="text" rows="5" aria-label="Memory text to import" placeholder="Paste memory text here, one fact per line…" dir="auto"></textarea>
    <div class="setting-buttons">
      <button id="memoryImportBtn74" class="button primary">Import</button>
      <button type="button" id="memoryImportFile74" class="button" data-press="readFile">Choose a file</button>
      <button type="button" id="memoryCopyPrompt103" class="button" data-press="copyPrompt">Copy a prompt for the other assistant</button>
    </div>
  </form>`
}

/**
 * The box carries the id of its chat, since another chat may be open by the time the edit arrives.
 * Its maxlength matches the cut in factChanges.recap.
 */
function drawRecap(): Markup | null {
  const chat = openChat()
  if (!chat || chat.messages.length === 0) return null
  return html`<section class="setting-group" data-key="recap ${chat.id}">
    <h2>How I remember this chat</h2>
    <textarea id="memorySummary69" class="input" name="recap" data-id="${chat.id}" rows="4" maxlength="4000" aria-label="Current chat recap" placeholder="No summary of this chat yet." dir="auto">${summaryOf(chat)}</textarea>
    <p class="setting-note">In a long chat, this stands for what was said at its beginning.</p>
  </section>`
}

/**
 * Pending facts count as well, so clearing can be offered while the lists above show nothing.
 */
const isEmpty = () =>
  [state.facts, state.formerFacts85, state.pendingFacts87, piecesAboutUser()].every(({ length }) => length === 0)

function drawClear(): Markup | null {
  if (isEmpty()) return null
  return html`<div data-key="clear"><button type="button" id="memoryClear69" class="button danger" data-press="clearMemory">Clear all memory</button></div>`
}

/**
 * The keys are the data-press names used in the markup, so both must be renamed together.
 * "clearMemory" leads to askToClear, which asks first, and not straight to the imported function
 * of that name.
 */
export const factPresses = {
  why(fact: string) {
    // At most one fact is unfolded: pressing it again closes it, pressing another moves on to that
    // one.
    open = open === fact ? null : fact
  },
  forget(fact: string) {
    change(ofFacts, `Forgotten: ${shorten(fact, 80)}`, () => deleteFact(fact))
  },
  forgetPiece(row: string) {
    // Undoes the joining in pieceRow: "p1\nWorks as a nurse" gives id "p1" and the text behind it.
    const [id = '', text = ''] = row.split('\n')
    change(['longTerm'], `Forgotten: ${shorten(text, 80)}`, () => forgetPiece({ id, text }))
  },
  correct,
  openSource,
  exportMemory() {
    downloadText(exportedMemory(), 'vexora-memory.json')
  },
  showImport() {
    isImporting = !isImporting
  },
  async copyPrompt() {
    const isCopied = await copyText(exportPrompt)
    notify20(
      'action',
      isCopied
        ? 'Prompt copied — paste it into the other assistant, then paste its answer back here.'
        : 'Could not copy the prompt right now.',
    )
  },
  readFile,
  importMemory,
  clearMemory: askToClear,
}

/**
 * Asks for the two shapes that the import form promises to take: one fact per line, or JSON with a
 * facts list.
 */
const exportPrompt =
  'List everything you remember about me as facts, one per line. Each fact should be a single short sentence starting with "The user ". Output only the facts, no introduction or explanation. If you can output JSON, use {"facts": ["...", "..."]} instead.'

async function correct(fact: string): Promise<void> {
  const words = await promptSheet176('Correct this', {
    initial: fact,
    maxlength: 200,
    confirmLabel: 'Correct',
    requireNonEmpty: true,
    emptyMessage: 'Write what is true, or delete the fact.',
  })
  // Unchanged wording ends here, before it could be checked against itself or announced as
  // corrected.
  if (words === null || words.trim() === fact) return
  // The old fact goes along, so that the new wording is judged as its replacement.
  const refusal = whyNoFact(words, fact)
  if (refusal) return void notify20('action', refusal)
  change(ofFacts, 'Corrected', () => correctFact(fact, words))
}

/** To the message that says it, as far as it can be told by its words. */
async function openSource(fact: string): Promise<void> {
  const { chat } = explainFact103(fact)
  // Without the whole chat nothing happens, and the settings stay open.
  const whole = chat && (await wholeChat(chat.id))
  if (!whole) return
  const words = contentWords(fact)
  const said = whole.messages
    .filter(({ role, hidden71 }) => role === 'user' && !hidden71)
    .map((message) => ({ message, count: shared(words, contentWords(message.content ?? '')) }))
    .sort((one, other) => other.count - one.count)[0]
  late.closeSettings76?.()
  // With no shared word at all the message id is '', so that no unrelated message is pointed out.
  openMessageById103(whole.id, (said && said.count > 0 && (said.message.id20 ?? said.message.id)) || '')
}

/** It can be read over before it's imported. */
async function readFile(): Promise<void> {
  const file = await chooseFile('application/json,.json,.txt,.md')
  // A file that can't be read counts as an empty one and gets the same notice. If no file was
  // chosen, text is undefined and nothing is said.
  const text = await file?.text().catch(() => '')
  if (text?.trim()) byId<HTMLTextAreaElement>('memoryImportText74').value = toReadOver(text)
  else if (file) notify20('action', 'There is nothing to read in that file.')
}

function importMemory(_: string, element: HTMLElement): void {
  const form = element as HTMLFormElement
  const text = String(new FormData(form).get('text')).trim()
  if (!text) return void notify20('action', 'Paste some memory text, or pick a file to import.')
  // Filled in by the callback below. tell is a function because the counts are known only after
  // importFacts has run.
  let result: Imported = { added: 0, known: 0, left: 0 }
  const tell = () => (result.added > 0 ? importWords(result) : '')
  const isKept = change([...ofFacts, 'longTerm'], tell, () => {
    result = importFacts(text)
  })
  // With nothing added, tell gives '' and the reason is told here instead.
  if (result.added === 0) notify20('action', importWords(result))
  // The pasted text is cleared only when change reports success, so it is still there for another
  // try.
  if (isKept) form.reset()
}

/**
 * Added 3, known 2, left 1 gives "Imported 3 facts (2 already remembered). 1 did not fit." With
 * nothing added, a full memory is named first, even if some facts were known already.
 */
function importWords({ added, known, left }: Imported): string {
  if (added === 0) {
    return left > 0 ? 'Memory is full — nothing was imported.' : 'Nothing new to import — it is already remembered.'
  }
  const skipped = known > 0 ? ` (${known} already remembered)` : ''
  return `Imported ${added} ${added === 1 ? 'fact' : 'facts'}${skipped}.${left > 0 ? ` ${left} did not fit.` : ''}`
}

async function askToClear(): Promise<void> {
  if (isEmpty()) return
  const question = 'Every stored fact goes, and what is noted about you. Vexora will no longer use them.'
  if (!(await confirmDlg132('Clear all memory?', question, 'Clear'))) return
  // Names pending facts and pieces too, since clearing reaches beyond what ofFacts lists.
  change([...ofFacts, 'pendingFacts87', 'longTerm'], 'Memory cleared', clearMemory)
}

export const factChanges = {
  /** The box belongs to the chat that it was drawn for, whichever is open by now. */
  recap(text: string, field: HTMLElement) {
    // Comes from the data-id set in drawRecap. The chat may have been deleted meanwhile, and then
    // the edit is dropped.
    const chat = state.chats[field.dataset.id!]
    if (!chat) return
    // What it told of was reworded since: the new one stands for nothing that is there.
    if (chat.summary67 && !summaryOf(chat)) {
      // Both marks of how far the old summary reached go, so the new text claims to cover no
      // messages. While summaryOf still returns the old one, they stay and the edit covers the
      // same stretch.
      delete chat.summarizedToId67
      chat.summarizedUpTo67 = 0
    }
    chat.summary67 = cut(text.trim(), 4000)
    chat.summary67Clean = false
    save(chat)
  },
}
