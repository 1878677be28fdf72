/*
 * Registers the controls that stand with messages, such as copying, editing, voting and exporting,
 * and the mark on an answer that is about to be replaced. A control is a record: it names its
 * place, the roles it belongs to, when it is offered and what a press does, and the press gets the
 * element, the row, the message and its chat. Short actions are written in the record, longer ones
 * are functions further down, and several hand over to `late` or to a module imported at the
 * press. The handlers written out here that change the chat also save it, and deleting puts the
 * message back when saving fails.
 */
import { questionOf } from '#chats/message'
import { armRegen177 } from '#chats/messages/answer-anew'
import { answerText, toHandOn } from '#chats/messages/answer-text'
import { showAnswer } from '#chats/messages/answer-versions'
import { sayMore, startEditMessage } from '#chats/messages/edit-message'
import { switchVariant58 } from '#chats/messages/message-versions'
import { openMore } from '#chats/messages/more-actions'
import { rehydratePdfCards185 } from '#chats/messages/pdf-links'
import { quoteSelection20 } from '#chats/messages/quote'
import { addControls, addMarks, type Control, type Press } from '#chats/messages/row-parts'
import { showQuestion } from '#chats/messages/scrolling'
import { takeBackWork } from '#chats/messages/take-back'
import { setVote176, showVoteToast176, voteFor176 } from '#chats/messages/votes'
import { editDraft, keepDraft } from '#chats/writing/composer-draft'
import { confidedTo, spare } from '#chats/writing/strike-out-secrets'
import { WHATSAPP } from '#core/config'
import { guard } from '#core/guard'
import { late, onFirstCall } from '#core/late'
import type { Chat, Message } from '#core/records'
import { dropGeneration, isAnswering, runningGenerations } from '#core/running'
import { paintNow, repaint } from '#core/shows'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { downloadBlob } from '#files/downloads'
import { tellCopied } from '#kit/announce'
import { copyText } from '#kit/clipboard'
import { confirmDlg132, toast132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { forgetSummaryOf } from '#models/long-talks/summed-up'
import { forgetUnsent } from '#relay/offline-queue'
import { fmtTime68 } from '#render/dates'
import { isFailed } from '#render/failure-answers'
import { redactReply } from '#rules/safety/redact'
import { twoDigits } from '#rules/time/calendar'

/** Below a build that has made way for another app, it would take away that one. */
const isOfBuildAtHand = ({ buildUndo131, buildJobId20: id }: Message, { buildJob }: Chat) =>
  buildUndo131 && (!id || id === buildJob?.jobId20)

// This call runs while the module loads, so `pager` and `voteControl` are used before their own
// lines are reached. That works because they are function declarations. `voteWords` is a constant
// and isn't set yet at that moment, which does no harm as it is read only on a press.
addControls({
  'data-copy': { title: 'Copy', icon: 'copy', in: 'bar', press: copy },

  'data-more-sources105': {
    title: 'View sources',
    icon: 'web',
    rows: ['assistant'],
    in: 'menu',
    // The count itself is the condition: a missing list and an empty one are both falsy.
    when: ({ sources }) => sources?.length,
    press: ({ message }) => late.openSourcesSheet(message.sources ?? [], 0),
  },
  'data-fork129': {
    title: 'Fork chat',
    icon: 'fork',
    in: 'more',
    // Of a temporary chat nothing may stay.
    when: (_, chat) => !isTemporary(chat),
    press: ({ message, chat }) => {
      // Forking goes by position, so the message is looked up at the press. One that has left the
      // chat gives -1, and nothing is forked.
      const place = chat.messages.indexOf(message)
      if (place >= 0) late.forkChat129(chat.id, place)
    },
  },

  // What was struck out by mistake is missing where the message is to be answered.
  'data-unstrike': {
    title: 'Send it as it was written: it holds no password',
    icon: 'retry',
    words: () => 'It’s no password',
    rows: ['user'],
    in: 'bar',
    // Two things must hold: `confidedTo` finds something in the text, and this is the newest
    // message of the user. With question, answer, question, answer in a chat, only the third
    // message can have the button.
    when: (message, chat) =>
      confidedTo(message.content).length > 0 && chat.messages.findLast(({ role }) => role === 'user') === message,
    press: ({ message, chat }) => sayMore(chat, message, spare(message.content)),
  },
  'data-edit': {
    title: 'Edit',
    icon: 'edit',
    rows: ['user'],
    in: 'bar',
    press: ({ row, message }) => startEditMessage(row, message),
  },
  'data-del63': { title: 'Delete', icon: 'delete', rows: ['user'], in: 'bar', press: remove },
  ...pager('data-verprev', 'data-vernext', 'version', {
    rows: ['user'],
    versions: ({ variants58 }) => variants58,
    shown: ({ variantIdx58 }) => variantIdx58,
    // Here the step goes on as it is, while `turnAnswer` works out the index to show and passes
    // that.
    turn: ({ message }, step) => switchVariant58(message, step),
  }),
  ...pager('data-answer-prev71', 'data-answer-next71', 'answer version', {
    rows: ['assistant'],
    versions: ({ answerVersions71 }) => answerVersions71,
    shown: ({ answerVersionIdx71 }) => answerVersionIdx71,
    turn: turnAnswer,
  }),

  'data-share': {
    title: 'Share',
    icon: 'share',
    rows: ['assistant'],
    in: 'more',
    // The import waits for the press, so loading this module doesn't pull the sharing code in with
    // it.
    press: async ({ element, chat, message, row }) =>
      (await import('#chats/sharing/share')).showShareChooser159(element, chat, message, row),
  },
  'data-share-whatsapp': {
    title: 'Share on WhatsApp',
    icon: 'chat',
    rows: ['assistant'],
    in: 'more',
    press: shareOnWhatsApp,
  },
  'data-up': voteControl('up', 'Good', 'like'),
  'data-down': voteControl('down', 'Bad', 'dislike'),
  'data-tts': {
    title: 'Read aloud',
    icon: 'speak',
    rows: ['assistant'],
    in: 'bar',
    when: (message) => !isFailed(message),
    press: ({ message, element }) => late.ttsToggle20(message, element),
  },
  'data-translate': {
    title: 'Translate',
    icon: 'translate',
    rows: ['assistant'],
    in: 'more',
    press: onFirstCall(() => import('#chats/messages/translation'), 'translateMessage').translateMessage,
  },
  'data-regen': {
    title: 'Regenerate',
    icon: 'retry',
    rows: ['assistant'],
    in: 'bar',
    // An answer that ran something is left out here as well as below, since a new answer would
    // mean a new run.
    when: (message) => !isFailed(message) && !hasRun(message),
    // The order matters. `askedAgain` gives nothing while the chat is busy, and `armRegen177` can
    // still refuse; only after both is earlier work taken back, so a press that leads nowhere
    // undoes nothing. `takeBackWork` returns null when there is nothing to wait for. Otherwise its
    // promise has to settle before the chat is saved and the question is sent again.
    async press({ message, chat }) {
      const asked = askedAgain(message, chat)
      if (!asked || !armRegen177(chat, message, asked)) return
      const undone = takeBackWork(chat, asked)
      if (undone !== null) await undone
      save()
      late.retrySend20?.(asked)
      // The view moves to the question only if the replaced answer is the last message; further
      // up, the reader stays where they are.
      if (chat.messages.at(-1) === message) showQuestion(asked)
    },
  },
  'data-regen-model': {
    title: 'Regenerate with a different model',
    icon: 'model',
    rows: ['assistant'],
    in: 'more',
    when: (message) => !hasRun(message),
    // The picker gets the question and the answer it would replace. While the chat is answering,
    // the press does nothing.
    press: ({ message, chat }) => {
      const asked = askedAgain(message, chat)
      if (asked) late.openRegenPicker156(asked, message)
    },
  },

  'data-revert131': {
    // One button serves both directions: `reverted131` decides on its title, its words and which
    // of the two functions a press calls.
    title: ({ reverted131 }) => (reverted131 ? 'Restore this build' : 'Revert this build'),
    icon: 'undo',
    // Words appear beside the icon only once the build is reverted; before that this gives false.
    words: ({ reverted131 }) => reverted131 === true && 'Restore',
    rows: ['assistant'],
    in: 'bar',
    when: isOfBuildAtHand,
    press: ({ message, chat }) => (message.reverted131 ? late.restoreBuild : late.revertStage132)(chat, message),
  },
  'data-review132': {
    title: 'Review changes',
    icon: 'review',
    rows: ['assistant'],
    in: 'bar',
    when: isOfBuildAtHand,
    press: ({ message, chat }) => late.openDiffReview132(chat, message),
  },
  'data-quote': {
    title: 'Quote selection',
    icon: 'quote',
    rows: ['assistant'],
    in: 'more',
    press: quoteSelection20,
  },
  'data-partdel132': {
    title: 'Delete one step',
    icon: 'delete-step',
    rows: ['assistant'],
    in: 'menu',
    when: ({ steps }) => steps?.length,
    press: ({ message, chat }) => late.openPartDelete132(chat, message),
  },

  'data-more-report68': {
    title: 'Report a problem',
    icon: 'warning',
    rows: ['assistant'],
    in: 'menu',
    press: ({ message }) => late.openProblemReport(reportOn(message)),
  },
  'data-more-export68': {
    title: 'Export this response',
    icon: 'download',
    rows: ['assistant'],
    in: 'menu',
    press: exportAnswer,
  },
  'data-more': { title: 'More', icon: 'more', rows: ['assistant'], in: 'bar', press: openMore },
})

/** The newest answer makes room for the one that is to take its place, and is back should none come. */
addMarks({
  'made-anew': (message, chat) =>
    chat.messages.at(-1) === message && chat.regenTarget177?.id20 === message.id20 && isAnswering(chat.id),
})

/** As it was written: what a finished row shows holds the buttons of its cards, and each formula twice. */
async function copy({ element, message }: Press): Promise<void> {
  // An answer passes through `redactReply` and loses its `[[ZIP]]` marks, which name the place of
  // a card and mean nothing in a pasted text. The user's own message skips both steps. Either kind
  // is trimmed and then goes through `toHandOn`.
  const content = answerText(message)
  const text = message.role === 'assistant' ? redactReply(content).replaceAll('[[ZIP]]', '') : content
  const copied = await copyText(toHandOn(message, text.trim()))
  // The outcome is kept on the button as a data attribute and taken off again after 1.2 seconds,
  // so it doesn't outlast the moment.
  element.dataset.went = copied ? 'well' : 'wrong'
  setTimeout(() => delete element.dataset.went, 1200)
  // The button itself shows that it went well.
  if (copied) tellCopied(true)
  else toast132({ message: 'Failed to copy to clipboard', variant: 'error' })
}

/**
 * The keys are the votes that `setVote176` can return; the empty one stands for a vote that was
 * taken back.
 */
const voteWords = {
  up: 'Thanks — noted as good.',
  down: 'Thanks — noted as not good.',
  '': 'Vote removed.',
}

/**
 * Builds either thumb. Pressing the one that is on takes the vote back: with "up" stored, a press
 * on "up" asks for the empty vote, while a press on "down" asks for "down". The words shown follow
 * what `setVote176` returns, not what was asked for.
 */
function voteControl(vote: 'up' | 'down', title: string, icon: Control['icon']): Control {
  return {
    title,
    icon,
    rows: ['assistant'],
    in: 'bar',
    when: (message) => !isFailed(message),
    isOn: (message, chat) => voteFor176(chat, message) === vote,
    press: ({ message, chat }) => {
      const next = setVote176(chat, message, voteFor176(chat, message) === vote ? '' : vote)
      save(chat)
      // Otherwise the word about it would have a frame of its own, and the button would follow with the next.
      paintNow()
      showVoteToast176(voteWords[next])
    },
  }
}

/**
 * What `pager` has to know about a kind of version. `versions` may give nothing for a message that
 * has a single wording, `shown` is an index counted from 0, and `turn` is told the direction, not
 * the target.
 */
interface Pages {
  rows: Message['role'][]
  versions(message: Message): unknown[] | undefined
  shown(message: Message): number | undefined
  turn(press: Press, step: -1 | 1): void
}

/** "‹ 2 / 3 ›" */
function pager<Previous extends string, Next extends string>(
  previous: Previous,
  next: Next,
  word: string,
  { rows, versions, shown, turn }: Pages,
): Record<Previous | Next, Control> {
  // No list counts as 0, and the arrows ask for more than 1, so they appear from the second
  // version on.
  const count = (message: Message) => versions(message)?.length ?? 0
  const control = (one: Omit<Control, 'in'>): Control => ({
    rows,
    in: 'bar',
    when: (message) => count(message) > 1,
    ...one,
  })
  // People count from 1: index 1 of three versions reads "2 / 3", and a missing index reads as the
  // first. Only the forward button carries the counter, in front of itself, which puts it between
  // the arrows.
  const counter = (message: Message): Markup =>
    html`<span class="pager">${(shown(message) ?? 0) + 1} / ${count(message)}</span>`
  // With computed keys TypeScript sees just an object with string keys; the cast brings the two
  // names back for the spread into the controls.
  return {
    [previous]: control({ title: `Previous ${word}`, icon: 'back', press: (press) => turn(press, -1) }),
    [next]: control({ title: `Next ${word}`, icon: 'forward', before: counter, press: (press) => turn(press, 1) }),
  } as Record<Previous | Next, Control>
}

/**
 * No bounds are checked here: a step back from index 0 asks for -1, and a falsy result of
 * `showAnswer` ends the turn before anything is saved.
 */
function turnAnswer({ message, chat }: Press, step: -1 | 1): void {
  if (!showAnswer(message, (message.answerVersionIdx71 ?? 0) + step)) return
  rehydratePdfCards185(chat)
  save(chat)
}

/** What the answer answers; nothing while the chat is busy with another answer. */
function askedAgain(message: Message, chat: Chat): Message | undefined {
  return isAnswering(chat.id) ? undefined : questionOf(chat, message)
}

/**
 * The chat can change while the dialog is open, so the place is looked up after the confirmation,
 * and a message that is gone by then ends it. From taking the message out to putting it back
 * nothing is awaited, so `place` still fits.
 */
async function remove({ message, chat }: Press): Promise<void> {
  const detail = 'Deleting a message removes it for good — it stays gone after a reload.'
  if (!(await confirmDlg132('Delete message?', detail))) return
  const place = chat.messages.indexOf(message)
  if (place < 0) return
  forgetUnsent(chat, message)
  forgetSummaryOf(chat, message)
  chat.messages.splice(place, 1)
  // Dropping the generation and releasing the recording can't be undone, so they wait until the
  // deletion is saved.
  if (!save()) {
    chat.messages.splice(place, 0, message)
    notify20('fail', 'That message could not be deleted — nothing was changed.')
  } else {
    keepDraft(editDraft(chat, message), '')
    // Nobody waits for its answer any more.
    const answering = runningGenerations().filter(({ messageId20 }) => messageId20 && messageId20 === message.id20)
    // The filter asks for an id first; otherwise a generation and a message that both lack one
    // would pass as a pair.
    for (const generation of answering) dropGeneration(generation)
    // An object URL keeps its recording in memory until it is revoked or the page goes.
    if (message.voiceAudio63) URL.revokeObjectURL(message.voiceAudio63)
    notify20('done', 'Message deleted.')
  }
  // Runs after a failure too, when the message is back in the list.
  repaint()
}

/**
 * Counted in characters before `toHandOn` and before encoding, so the link can be longer: one
 * space alone becomes `%20`.
 */
const longestShared = 5000

/**
 * The window is opened before the first `await`, since browsers may block one that no longer
 * belongs to the press. Copying comes second, as the way out when no window is reported.
 */
async function shareOnWhatsApp({ message }: Press): Promise<void> {
  const text = toHandOn(message, answerText(message).trim().slice(0, longestShared))
  if (!text) return tell('There is no reply text to share.')
  const opened = window.open(`${WHATSAPP}/?text=${encodeURIComponent(text)}`, '_blank', 'noopener,noreferrer')
  if (opened) return tell('Review the reply in WhatsApp, then choose whether to send it.')
  // A browser that keeps the two pages apart names no window even when it has opened one.
  const copied = await copyText(text)
  tell(
    copied
      ? 'Reply copied. Open WhatsApp and paste it into the chat you choose.'
      : 'The reply could not be copied — if WhatsApp did not open, open it and share the reply there.',
  )
}

function tell(message: string): void {
  toast132({ message })
}

const longestExcerpt = 1200

/** For the user to read and copy: nothing is sent. */
function reportOn({ content, ts }: Message): string {
  // The order counts: whole code blocks go first, as the next step removes the backticks they are
  // found by. Spaces are joined after that, and the cut comes last, so the limit applies to
  // readable text. "## Hi **you**" ends up as "Hi you".
  const excerpt = content
    .replace(/```[\s\S]*?```/g, ' ')
    .replace(/[#>*_`[\]()]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, longestExcerpt)
  const time = fmtTime68(ts)
  // If the formatted time is empty, the words about it fall away with it.
  return `About the reply${time && ` at ${time}`}:\n${excerpt}`
}

async function exportAnswer({ message }: Press): Promise<void> {
  const { ts, sources = [] } = message
  // Without a time of its own the file is named after the present moment, but then the "Sent" line
  // is left out, so the text doesn't claim a time nobody recorded. Name and line are both in local
  // time; `getMonth` counts from 0, hence the 1 added to it.
  const time = new Date(ts || Date.now())
  const day = `${time.getFullYear()}${twoDigits(time.getMonth() + 1)}${twoDigits(time.getDate())}`
  const name = `vexora-reply-${day}-${twoDigits(time.getHours())}${twoDigits(time.getMinutes())}.md`
  const sent = ts ? [`Sent: ${time.toLocaleString()}`, ''] : []
  // A source without a title has its address on both sides of the dash.
  const list = sources.map(({ title, url }, place) => `${place + 1}. ${title || url} — ${url}`)
  const lines = [
    '# Vexora reply',
    '',
    ...sent,
    toHandOn(message),
    ...(list.length > 0 ? ['', '## Sources', '', ...list] : []),
    '',
  ]
  const hand = async () => downloadBlob((await import('#render/loading-nothing')).noteOf(lines), name)
  // Success is told only when a result came back with `ok` set; an undefined one ends in the same
  // notice as a failed download.
  const saved = await guard('Exporting a reply', hand, undefined)
  if (saved?.ok) notify20('done', `Reply exported as ${name}.`)
  else notify20('fail', 'Export did not download — try again.')
}

/** Another answer would mean another run, which nobody expects of this button. */
function hasRun({ terminal, commandAsk }: Message): boolean {
  // An empty terminal list counts as a run too, because an array is truthy.
  return Boolean(terminal || commandAsk)
}
