/*
 * Turns the fields of a message into the cards, badges and buttons that stand with its text.
 * `addPieces` takes named functions from a message and its chat to markup or nothing, and `answer`
 * wraps most of them so that they apply to the assistant's messages alone. The buttons carry data
 * attributes that name the action and its values; what a press does isn't decided here. Two things
 * need the finished row, drawing a chart and scrolling a picture into place, and they wait in
 * `whenRowStands`. Many fixed sentences go through `stepIn` or `chatsSays`, which are given the
 * message and the chat.
 */
import { cardBeside, lineOfSource } from '#chats/card-beside'
import { archiveCard, badge, counted } from '#chats/lists/badges'
import type { ConfirmCard } from '#chats/messages/message-fields'
import { addPieces, whenRowStands } from '#chats/messages/row-parts'
import { type PictureBeside, pictureBeside } from '#chats/picture-beside'
import { type ChatsSays, chatsSays, stepIn } from '#chats/says'
import { DEVICE_VISION } from '#core/config'
import { late } from '#core/late'
import { isRecord } from '#core/readers'
import type { Chat, Message } from '#core/records'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { DECISION_LABELS158, DECISION_QUESTIONS158, decisionVerdict158 } from '#models/decision-tree'
import { withArchive } from '#render/body-marks'
import type { ChartData } from '#render/charts'
import { renderChart68 } from '#render/charts'
import { isFailed } from '#render/failure-answers'
import { hostOf } from '#render/links'
import { fmtBeside, fmtBig } from '#render/markdown'
import { langName76 } from '#rules/language/languages'

// The wrappers are made while the module loads, which works because `answer` is a function
// declaration. Constants further down, such as `hiddenPassword`, are read only when a piece is
// drawn.
addPieces({
  team: answer(({ teamRounds: rounds }) => {
    // Zero is a count like others: it gives "Team of 3" without an addition, and 2 gives "Team of
    // 3 · 2 revisions". Only a missing count means that no team was at work.
    if (rounds === undefined || rounds === null) return null
    return badge(`Team of 3${rounds ? ` · ${counted(rounds, 'revision')}` : ''}`, 'user')
  }),

  ending: answer((message, chat) => {
    // `brokeOff` only chooses between the two sentences; without `stopped` it shows nothing.
    if (!message.stopped) return null
    const what = message.brokeOff ? 'The answer broke off here.' : 'You stopped this answer.'
    return html`<p class="card-note">${stepIn(message, chat)(what)}</p>`
  }),

  // No model can write anything that looks like it.
  'by-record': answer((message) => message.byRecord && cardBeside(message.byRecord, message)),

  whence: answer(lineOfSource),

  'cut-off': answer(
    (message, chat) =>
      message.truncated &&
      html`<span class="badge warning">${icon('warning')} ${chatsSays(chat, message)('cutOff')}</span>`,
  ),

  // The password itself isn't put into the markup, only dots and two buttons. If `retrieve` finds
  // nothing, or what holds the passwords isn't there, the card would have nothing to reveal, and a
  // note takes its place.
  password: (message, chat) => {
    if (message.sensitive40?.kind !== 'password') return null
    const says = chatsSays(chat, message)
    if (!late.Password40?.retrieve(message)) {
      return html`<p class="card-note">${says('password.gone')}</p>`
    }
    return html`<div class="card password"><code data-pw40-value>${hiddenPassword}</code><button type="button" class="button quiet" data-pw40-reveal>${says('password.show')}</button><button type="button" class="button quiet" data-pw40-copy>${says('password.copy')}</button></div>`
  },

  'offline-vision': (message, chat) =>
    message.smolvlm &&
    DEVICE_VISION &&
    html`<button type="button" class="button" data-smol>${icon('download')} ${stepIn(message, chat)('Download offline vision model & answer')}</button>`,

  decision: answer(({ decision158 }) => {
    // Asked first, so a sorting still under way shows the waiting line even if there are answers
    // already.
    if (decision158?.pending) {
      return html`<div class="card decision" role="status">Your message is being sorted…</div>`
    }
    return decision158?.questions && decisionCard(decision158.questions, decision158.elapsedMs)
  }),

  rescue: answer(
    (message, chat) =>
      isFailed(message) &&
      html`<button type="button" class="button" data-rescue87>${icon('retry')} ${chatsSays(chat, message)('button.tryAgain')}</button>`,
  ),

  // The card stands below the text only when `withArchive` found no place for it in the text;
  // otherwise it would be shown twice. That is why the text is rendered here as well.
  archive: (message, chat) => {
    const card = archiveCard(message, chat)
    return card && !withArchive(fmtBig(message), card) && card
  },

  sources: answer((message, chat) => {
    const { sources = [] } = message
    // The set keeps each host once, so an empty `others` means that the pages are of one site. Two
    // pages of shop.example give "Web results · shop.example"; pages of two hosts give "Web
    // results · 2 sources". An address without a host, or a message with `brought` set, also falls
    // back to the count.
    if (sources.length === 0) return null
    // What a site says of itself is nobody else's word.
    const [site = '', ...others] = new Set(sources.map(({ url }) => hostOf(url)))
    const from = site && others.length === 0 && !message.brought ? site : counted(sources.length, 'source')
    const found = stepIn(message, chat)(`Web results · ${from}`)
    return html`<button type="button" class="chip sources" data-sources>${icon('web')} ${found}</button>`
  }),

  // Out of date as soon as something else is asked.
  'next-steps': answer((message, chat) => {
    const { answerCard26, suggestions = [] } = message
    // Only the last message of the chat has next steps. A card goes before the suggestions, and
    // they stay away even if `answerCard` finds nothing usable in it.
    if ((!answerCard26 && suggestions.length === 0) || chat.messages.at(-1) !== message) return null
    if (answerCard26) return answerCard(answerCard26, stepIn(message, chat))
    return html`<div class="chips next-steps">${suggestions.map((text) => suggestion(text, text))}</div>`
  }),

  'reply-options': answer(({ options104 }) => {
    // `place` is taken before empty options are dropped, so it remains the position in the stored
    // list: a blank second option leaves 0, 2, 3 and 4. An empty array returned to `flatMap` adds
    // nothing.
    const options = (options104?.options ?? []).slice(0, 5).flatMap(({ label, text }, place) => {
      const option = { place, label: cut(label, 60), text: cut(text, 500) }
      return option.label && option.text ? option : []
    })
    if (options.length === 0) return null
    return html`<div class="chips" role="group" aria-label="Reply options">${options.map(
      ({ place, label, text }) =>
        html`<button type="button" class="chip" data-opt104="${place}" data-opt-text="${text}">${label}</button>`,
    )}</div>`
  }),

  letter: answer((message) => {
    // A body of spaces alone makes no letter. The title isn't repeated when the text of the answer
    // already consists of it, but it still names the section for screen readers.
    const { letter104, content } = message
    const body = letter104?.body?.trim()
    if (!letter104 || !body) return null
    const title = cut(letter104.title, 120) || 'Letter'
    return html`<section class="card letter" aria-label="${title}">${title !== content && html`<p class="card-title">${title}</p>`}<div class="reading" dir="auto">${fmtBeside(message, body)}</div>${
      letter104.signoff && html`<p dir="auto">${letter104.signoff}</p>`
    }</section>`
  }),

  stage: answer((message, chat) => {
    // The stored action is checked against the chat whenever the row is drawn, and the button is
    // made from what the check returns. While `stageActionValid32` isn't there, no button is
    // shown.
    const stored = 'stageAction32' in message && message.stageAction32
    const action = stored ? late.stageActionValid32?.(chat, stored) : null
    return (
      action &&
      html`<button type="button" class="button primary" data-stage-action="${action.action}">${action.label}</button>`
    )
  }),

  'add-back': answer((message, chat) => {
    const { planDropped54 = [] } = message
    if (planDropped54.length === 0 || !late.handleAddBack54) return null
    // Paths that wait in the plan again need no button. If a and b were dropped and a is back,
    // only b is offered; once both are back, the group goes away.
    const staged = stagedPaths(chat)
    const left = planDropped54.filter(({ path }) => path && !staged.includes(path))
    if (left.length === 0) return null
    const says = chatsSays(chat, message)
    return html`<div class="chips">${left.map(
      ({ path }) =>
        html`<button type="button" class="chip" data-add-back54="${path}">${says('addBack', { path })}</button>`,
    )}</div>`
  }),

  // Beside output it's of interest only when the shell is no more what it was.
  shell: answer(({ session84: shell, terminal }) => {
    // A shell counts as unchanged if there is output, it wasn't restarted and `running` isn't
    // false; a missing `running` passes as running. Without output the line is shown whatever the
    // state, provided that a node is named.
    const isAsBefore = terminal && !shell?.restarted && shell?.running !== false
    return shell?.node && !isAsBefore && html`<p class="card-note">${shellLine(shell)}</p>`
  }),

  chart: answer((message) => {
    // This makes only an empty canvas. It is drawn on once the row stands, and both places ask
    // `chartOf`, so they agree on what can be drawn.
    const data = chartOf(message)
    return (
      data &&
      html`<figure class="chart-card"><div class="chart-space"><canvas class="chart68" height="220"></canvas></div><figcaption>Chart from: ${String(data.source || 'Terminal')}</figcaption></figure>`
    )
  }),

  confirm: answer((message, chat) => {
    const { confirm74, content } = message
    if (!confirm74) return null
    const { id, kind = '', text, buttons = [], resolved, fields, editable = [] } = confirm74
    // Left out when the text of the answer already says the same.
    const question = text && text !== content && html`<p dir="auto">${text}</p>`
    if (resolved) {
      // A result that matches no button is shown as it is: "deny" gives "You chose: deny".
      const choice = buttons.find((button) => button.id === resolved)?.label ?? resolved
      const subject = fields?.subject ? ` — “${fields.subject}”` : ''
      const expired = 'This question has expired — ask again if you still want it.'
      // "expired" is no choice of the user and has a sentence of its own.
      const outcome = stepIn(message, chat)(resolved === 'expired' ? expired : `You chose: ${choice}${subject}`)
      return html`<div class="confirm74 settled">${question}<p class="card-note">${outcome}</p></div>`
    }
    // It is asked since a stranger may want it, so nobody is led to a yes. Things to choose from have their place as id, and none is likelier.
    const advised = kind.startsWith('pasted') ? buttons.length - 1 : buttons[0]?.id === '0' ? -1 : 0
    // Enter in a field keeps what stands there. What goes out to others is never sent by it.
    const byEnter = kind === 'keep-read'
    // An `advised` of -1 fits no position, so no button is highlighted. Of two buttons in a
    // "pasted" question, the one at position 1 is. Each button carries the id of the question and
    // of its choice. The form has the method "dialog", so submitting it doesn't load another page.
    return html`<form method="dialog" class="card confirm74">${question}${asItStands(pictureBeside(id), chatsSays(chat, message))}${editable.map(askedField)}<div class="card-buttons">${buttons.map(
      (button, place) =>
        html`<button type="${byEnter && place === 0 ? 'submit' : 'button'}" class="button${place === advised ? ' primary' : ''}" data-confirm74="${id}" data-choice74="${button.id}">${button.label}</button>`,
    )}</div></form>`
  }),

  code: answer((message, chat) => {
    const { codeWait74 } = message
    if (!codeWait74 || codeWait74.done) return null
    const inWords = stepIn(message, chat)
    const wanted =
      'The site sent a code to your email or phone. Paste it here and I will enter it for you — or enter it in the browser yourself.'
    return html`<div class="card code-wait"><p>${inWords(wanted)}</p><form method="dialog" class="card-line"><input class="input" placeholder="${inWords('Paste the code here')}" aria-label="Code" autocomplete="off" autocapitalize="off" spellcheck="false" data-codewait74-input><button type="submit" class="button primary" data-codewait74-send>${inWords('Send code')}</button></form></div>`
  }),

  translation: answer((message) => {
    // The order settles what is shown when several fields are set: `same` goes before a text, and
    // a text before an error. With none of them the result is undefined, which `answer` turns into
    // null.
    const { text, lang = '', same, error } = message.translation20 ?? {}
    const language = langName76(lang)
    if (same) return html`<div class="translation"><p class="card-note">This is already in ${language}.</p></div>`
    if (text) {
      const head = `Translation into ${language} — tap Translate again to hide. Change the language in Settings > Translation language.`
      return html`<div class="translation"><p class="card-note">${head}</p><div class="reading" dir="auto">${fmtBeside(message, text)}</div></div>`
    }
    return (
      error &&
      html`<div class="translation"><p class="card-note">Translation unavailable</p><p dir="auto">${error}</p></div>`
    )
  }),
})

whenRowStands((row, message) => {
  // Most rows have no such canvas, and for them this ends before the data is looked at.
  const canvas = row.querySelector<HTMLCanvasElement>('canvas.chart68')
  const data = canvas && chartOf(message)
  if (canvas && data) renderChart68(canvas, data)
})

/** Of a long picture, the control that is meant is in view at first. */
whenRowStands((row, { confirm74 }) => {
  // The spot is turned into a share of the height, as the picture may be shown at another size,
  // and half the view is taken off to bring it to the middle. For a spot at 600 of 1200, with 800
  // to scroll and a view of 300, that is 400 - 150 = 250. The browser raises a negative result to
  // 0.
  const { at, h = 0 } = (confirm74 && pictureBeside(confirm74.id)) ?? {}
  const view = row.querySelector('.as-far-as-seen')
  if (!view || at === undefined) return
  view.scrollTop = (at / h) * view.scrollHeight - view.clientHeight / 2
})

/** Much of what is set in a page is only drawn there. */
const asItStands = (picture: PictureBeside | null, says: ChatsSays) =>
  picture &&
  (picture.image
    ? html`<figure class="as-it-stands"><figcaption class="card-note">${says(picture.hasSteps ? 'picture.steps' : 'picture.check')}</figcaption><div class="as-far-as-seen"><button type="button" data-open-shot title="${says('picture.enlarge')}"><img src="${picture.image}" width="${picture.w}" height="${picture.h}" alt="${says('picture.of')}"></button></div></figure>`
    : html`<p class="card-note">${says('picture.hidden')}</p><p><button type="button" class="button" data-lv-task="show-tab" data-lv-msg="${picture.of}">${says('picture.showTab')}</button></p>`)

/**
 * Ten dots whatever the password, so their number says nothing about its length.
 */
export const hiddenPassword: string = '•'.repeat(10)

/**
 * Lets a piece be written as a chain of `&&`: whatever falsy value it stops at becomes null. A
 * plain string is turned away too, so only markup made on purpose gets into the row. The role is
 * tested first, and for a message of the user the piece doesn't run at all.
 */
function answer(piece: (message: Message, chat: Chat) => Markup | string | 0 | false | null | undefined) {
  return (message: Message, chat: Chat): Markup | null => {
    const markup = message.role === 'assistant' && piece(message, chat)
    return markup && typeof markup !== 'string' ? markup : null
  }
}

/**
 * Trims before it cuts, so leading spaces don't use up the length. Missing text gives an empty
 * string, which callers can test or replace with a default.
 */
function cut(text: string | undefined, length: number): string {
  return (text ?? '').trim().slice(0, length)
}

function answerCard(
  { title, actions }: NonNullable<Message['answerCard26']>,
  inItsTongue: (text: string) => string,
): Markup | null {
  // The list is tested although it has a type. The first three are taken before short ones are
  // dropped, so a later action doesn't move up, and an offer needs at least 3 characters in both
  // its label and its prompt.
  const offers = (Array.isArray(actions) ? actions : [])
    .slice(0, 3)
    .map(({ label, prompt }) => ({ label: cut(label, 80), prompt: cut(prompt, 80) }))
    .filter(({ label, prompt }) => label.length >= 3 && prompt.length >= 3)
  if (offers.length === 0) return null
  // Only the title goes through the translation; labels and prompts stay as they were given.
  const name = inItsTongue(cut(title, 48) || 'Suggested next steps')
  return html`<section class="next-steps" aria-label="${name}"><p class="card-title">${name}</p><div class="chips">${offers.map(
    ({ label, prompt }) => suggestion(label, prompt),
  )}</div></section>`
}

function suggestion(label: string, prompt: string): Markup {
  // The label is what people read, the attribute what the press works with. For a plain suggestion
  // both are the same.
  return html`<button type="button" class="chip" data-sugg="${prompt}" dir="auto">${label}</button>`
}

/**
 * The blocks are built before the frame around them, because `isOpen` is set on the way. It takes
 * an unsure question with more than two options; a mere yes or no that stays unsure doesn't bring
 * up the sentence.
 */
function decisionCard(answers: Record<string, Record<string, number>>, elapsed?: number | null): Markup {
  let isOpen = false
  const blocks = DECISION_QUESTIONS158.map((question) => {
    const shares = answers[question.key] ?? {}
    const { verdict, unsure } = decisionVerdict158(question, shares)
    if (unsure && question.options.length > 2) isOpen = true
    // With no share for yes, the chance is told as 50%.
    const yes = typeof shares.yes === 'number' ? shares.yes : 0.5
    return html`<div class="decision-question"><p><span>${question.question}</span> <strong>${unsure ? 'Unsure' : DECISION_LABELS158[verdict]}</strong></p>${question.options.map(
      (option) => decisionBar(DECISION_LABELS158[option]!, shares[option], !unsure && option === verdict),
    )}${question.binary && html`<p class="card-note">Chance it’s yes: ${Math.round(yes * 100)}%</p>`}</div>`
  })
  // Tested by type, so that a time of 0 is told as well; 2345 gives "Sorted in 2.3s."
  const sorted = typeof elapsed === 'number' ? `Sorted in ${(elapsed / 1000).toFixed(1)}s. ` : ''
  return html`<div class="card decision">${blocks}${
    isOpen && html`<p>It couldn’t settle on one. Here is how it leaned.</p>`
  }<p class="card-note">${sorted}It sorts messages; it doesn’t reply to them.</p></div>`
}

function decisionBar(label: string, share: unknown, hasWon: boolean): Markup {
  // Keeps the bar within its track whatever comes in: 2 becomes 100%, while -1, NaN and anything
  // that isn't a number become 0%.
  const part = typeof share === 'number' && share > 0 ? Math.min(1, share) : 0
  const percent = Math.round(part * 100)
  return html`<div class="decision-bar${hasWon && ' won'}"><span>${label}</span><span class="decision-track"><span style="width: ${percent}%"></span></span><span>${percent}%</span></div>`
}

const mostInView = 500

/** What is answered, say. Of a long text the beginning is in view. */
function fixedField({ id, label, value = '' }: Field): Markup {
  // A field without a label goes by its id.
  const [name, whole] = [label || id, html`<p class="as-written" dir="auto">${value}</p>`]
  // Up to 500 characters stand open. From 501 on, the first 500 follow the name in the summary,
  // and the whole text opens below.
  if (value.length <= mostInView) return html`<div><p class="card-note">${name}</p>${whole}</div>`
  return html`<details><summary class="card-note">${name}<span dir="auto">: ${cut(value, mostInView)}…</span></summary>${whole}</details>`
}

type Field = NonNullable<ConfirmCard['editable']>[number]

function askedField(field: Field): Markup {
  const { id, label, value, multiline, fixed, note } = field
  // A fixed value is shown as text and lacks the attribute that marks an input, so it can't be
  // changed here.
  if (fixed) return fixedField(field)
  // A value of 32 characters still gets a single line; 33, or `multiline`, gets a text area.
  const input =
    multiline || (value?.length ?? 0) > inOneLine
      ? html`<textarea class="input" rows="${rowsFor(value)}" dir="auto" data-confirm74-field="${id}">${value}</textarea>`
      : html`<input class="input" dir="auto" value="${value}" autocomplete="off" autocapitalize="off" spellcheck="false" data-confirm74-field="${id}">`
  return html`<label class="field">${label || id} ${input}${note && html`<small dir="auto">${note}</small>`}</label>`
}

/** What is longer would end behind the edge of its field, on a phone. */
const inOneLine = 32

/** People read it all before they agree: the button stands below the last line. On a phone, a line of theirs is two. */
function rowsFor(text = ''): number {
  // Each line counts as one and one more for each full 40 characters. Lines of 10 and 85
  // characters make 1 + 3 = 4, and with one to spare that is 5 rows. A single line of 45 counts as
  // 2 and gets the least height of 4, while a short or empty text gets 2 rows.
  const lines = text.split('\n').reduce((sum, line) => sum + 1 + Math.floor(line.length / 40), 0)
  return lines > 1 ? Math.max(4, lines + 1) : 2
}

function shellLine({ node, nodeLabel, cwd, running, restarted }: NonNullable<Message['session84']>): string {
  // The label goes before the bare node, and a missing folder is dropped together with its dash.
  const place = [nodeLabel || node, cwd].filter(Boolean).join(' — ')
  // Asked before `running`, because the loss of what ran matters more than the present state.
  if (restarted) {
    return `The shell restarted on a new box — anything that was running did not survive. Now on ${place}.`
  }
  return `Shell on ${place} — ${running === false ? 'stopped' : 'running'}.`
}

/** The plan that waits in the chat belongs to the builder. */
function stagedPaths(chat: Chat): string[] {
  // The plan is taken as unknown and tested step by step. Without a plan or a list of files the
  // result is empty, and entries without a path in text form are passed over.
  const plan: unknown = chat.conv20 && 'stagedPlan20' in chat.conv20 && chat.conv20.stagedPlan20
  const files = isRecord(plan) && Array.isArray(plan.files) ? plan.files : []
  return files.flatMap((file: unknown) => (isRecord(file) && typeof file.path === 'string' ? file.path : []))
}

function chartOf({ chart68: data }: Message): ChartData | null {
  // One dataset at least is needed, while the labels only have to be a list and may be empty.
  return Array.isArray(data?.labels) && Array.isArray(data.datasets) && data.datasets.length > 0 ? data : null
}
