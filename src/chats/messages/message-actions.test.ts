/*
 * Presses the buttons below a message and checks what becomes of the chat, the page and the
 * functions in `late`. Most tests paint a chat, press by data attribute, and then read both the
 * records and the visible words, because the two have to agree. Rows are looked up anew through
 * `rowOf` after a press, as a repaint may have replaced them. Work that goes on after the press is
 * waited for with a timer turn or `vi.waitFor`.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import '#render/offers'
import { keepVersion, switchVariant58 } from '#chats/messages/message-versions'
import { setVote176, voteFor176 } from '#chats/messages/votes'
import { usePublicServices } from '#core/config'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import type { FileNote } from '#files/attachment'
import { downloadBlob } from '#files/downloads'
import { loadMaths } from '#files/libraries'
import { translateLong74 } from '#models/translate'
import { _readQueue, queueMessage } from '#relay/offline-queue'
import { press, rowOf, says, showChat, showMessage, wordsOf } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

// Both modules keep their real code under the spy; only the tests that give them another
// implementation change what they do.
vi.mock('#files/downloads', { spy: true })
vi.mock('#models/translate', { spy: true })

beforeEach(freshState)
// A formula has the typesetter loaded, which needs the page when it comes.
afterAll(loadMaths)

/**
 * Only direct children of the bar count, in the order in which they stand.
 */
const titles = (row: HTMLElement) =>
  Array.from(row.querySelectorAll<HTMLElement>('.actions > .icon-button'), ({ title }) => title)
const notices = () => wordsOf(document, '#notify20 .notice > span')
const settled = () => new Promise((done) => setTimeout(done))

// What is shown depends on the role, and the pager only comes with more than one version. The
// names are compared in order, so a button that moves fails here too.
test.each<[string, Message, string[]]>([
  ['an answer', says('assistant', 'Hi'), ['Copy', 'Good', 'Bad', 'Read aloud', 'Regenerate', 'More']],
  ['the user', says('user', 'Hi'), ['Copy', 'Edit', 'Delete']],
  ['the system', says('system', 'Hi'), ['Copy']],
  [
    'an answer with versions',
    says('assistant', 'b', { answerVersions71: ['a', 'b'], answerVersionIdx71: 1 }),
    ['Copy', 'Previous answer version', 'Next answer version', 'Good', 'Bad', 'Read aloud', 'Regenerate', 'More'],
  ],
])('%s has the buttons whose features are there', (_, message, names) => {
  expect(titles(showMessage(message))).toEqual(names)
})

test('the More menu presses what stands unseen in the bar, and closes by a press elsewhere', async () => {
  late.forkChat129 = vi.fn()
  late.openSourcesSheet = vi.fn()
  const message = says('assistant', 'Hi', { sources: [{ url: 'https://a.example' }] })
  const chat = showChat([says('user', 'Hello'), message])
  // Read anew at each call, because an empty list is how the test knows that the menu has closed.
  const entries = () => wordsOf(document, '.more-menu68 button')
  press(rowOf(message), '[data-more]')
  expect(entries()).toEqual([
    'Reply',
    'View sources',
    'Fork chat',
    'React',
    'Share',
    'Share on WhatsApp',
    'Translate',
    'Regenerate with a different model',
    'Quote selection',
    'Report a problem',
    'Export this response',
  ])
  // Menu entries are searched for in the whole document, not in the row of the message.
  press(document, '[data-more-act185="fork129"]')
  // Choosing an entry closes the menu as well. The first value only has to exist; the call itself
  // is checked next.
  expect([late.forkChat129, entries()]).toEqual([expect.anything(), []])
  // The 1 is the place of the answer in the chat, after the user's "Hello".
  expect(late.forkChat129).toHaveBeenCalledWith(chat.id, 1)
  press(rowOf(message), '[data-more]')
  press(document, '[data-more-sources105]')
  expect(late.openSourcesSheet).toHaveBeenCalledWith(message.sources, 0)
  press(rowOf(message), '[data-more]')
  // The press elsewhere comes a timer turn after the menu was opened, not within the same one.
  await settled()
  document.body.click()
  expect(entries()).toEqual([])
  // The same button opens the menu and closes it again.
  press(rowOf(message), '[data-more]')
  press(rowOf(message), '[data-more]')
  expect(entries()).toEqual([])
})

test('a second vote on the same side takes it back, one on the other side turns it', () => {
  const message = says('assistant', 'Hi')
  const chat = showChat([message])
  const toasts: string[] = []
  // The steps are set, take back, set again, turn. The third press shows that a vote taken back
  // leaves nothing behind that would block a new one.
  for (const vote of ['up', 'up', 'up', 'down']) {
    press(rowOf(message), `[data-${vote}]`)
    // Earlier notices may still stand, so the last one is read.
    toasts.push(wordsOf(document, '.react-toast173').at(-1)!)
  }
  expect(toasts).toEqual([
    'Thanks — noted as good.',
    'Vote removed.',
    'Thanks — noted as good.',
    'Thanks — noted as not good.',
  ])
  // A vote is kept twice, in the chat under the id of the message and on the message itself, and
  // both have to follow the turn.
  expect([chat.votes176, message.vote63]).toEqual([{ [message.id20!]: 'down' }, 'down'])
  expect(rowOf(message).querySelector('.voted63')!.matches('[data-down][aria-pressed="true"]')).toBe(true)
})

test('the chat’s vote counts before the message’s own, which serves where the chat has none', () => {
  const message = says('assistant', 'Hi', { vote63: 'down' })
  const chat = showChat([message])
  expect(voteFor176(chat, message)).toBe('down')
  chat.votes176 = { [message.id20!]: 'up' }
  // The chat now says up and the message still says down: with the chat its entry wins, and
  // without a chat the message's own vote is used.
  expect([voteFor176(chat, message), voteFor176(null, message)]).toEqual(['up', 'down'])
  // This message has no id under which a chat could keep a vote, so the answer is an empty string.
  expect(setVote176(chat, { role: 'assistant', content: '', ts: 1 }, 'up')).toBe('')
})

// `answerVersions71` and `answerSources71` belong together by place: version 0 has a source,
// version 1 has none.
test('the versions of an answer are paged with their sources, and end at both ends', () => {
  const message = says('assistant', 'b', {
    answerVersions71: ['a', 'b'],
    answerSources71: [[{ url: 'https://a.example' }], undefined],
    answerVersionIdx71: 1,
  })
  showChat([message])
  // Version 2 of 2 is already shown, so this press changes nothing. Of the two presses back, the
  // first leads to 1 / 2 and the second stays there.
  press(rowOf(message), '[data-answer-next71]')
  expect(wordsOf(rowOf(message), '.text, .pager')).toEqual(['b', '2 / 2'])
  press(rowOf(message), '[data-answer-prev71]')
  press(rowOf(message), '[data-answer-prev71]')
  expect(wordsOf(rowOf(message), '.text, .pager')).toEqual(['a', '1 / 2'])
  // The message started without sources. They were put on it by paging back to the version they
  // belong to.
  expect(message.sources).toEqual([{ url: 'https://a.example' }])
})

test('an answer is made anew from the question before it, and not while another one is being made', () => {
  late.retrySend20 = vi.fn()
  const [question, answer] = [says('user', 'Why?'), says('assistant', 'So.')]
  const chat = showChat([says('assistant', 'Welcome'), question, answer])
  // The first answer is the greeting, which has no question before it, so no target is set.
  press(document, '[data-regen]')
  expect([late.retrySend20, chat.regenTarget177]).toEqual([expect.anything(), undefined])
  const turn = genStart(chat.id)
  press(rowOf(answer), '[data-regen]')
  // This covers both presses so far: the one on the greeting and the one made while a turn was
  // running.
  expect(late.retrySend20).not.toHaveBeenCalled()
  genEnd81(turn)
  press(rowOf(answer), '[data-regen]')
  expect(late.retrySend20).toHaveBeenCalledExactlyOnceWith(question)
  // The target names the answer to be replaced and the question it belongs to, both by id, so it
  // doesn't depend on places in the list.
  expect(chat.regenTarget177).toMatchObject({ id20: answer.id20, turnMsgId20: question.id20 })
})

// The order is question, question, answer, answer. What stands right before the first answer is "A
// fish?", so going by place would pick the wrong one; `turnId177` leads to "A bird?".
test('of answers to questions that waited for the connection together, each is made anew from its own', () => {
  late.retrySend20 = vi.fn()
  late.openRegenPicker156 = vi.fn()
  const questions = ['A bird?', 'A fish?'].map((text) => says('user', text))
  const answers = questions.map(({ id20 }) => says('assistant', 'Here.', { turnId177: id20! }))
  const chat = showChat([...questions, ...answers])
  press(rowOf(answers[0]!), '[data-regen-model]')
  expect(late.openRegenPicker156).toHaveBeenCalledWith(questions[0], answers[0])
  press(rowOf(answers[0]!), '[data-regen]')
  expect(late.retrySend20).toHaveBeenCalledExactlyOnceWith(questions[0])
  expect(chat.regenTarget177).toMatchObject({ id20: answers[0]!.id20, turnMsgId20: questions[0]!.id20 })
})

test('with an earlier version of a message come its files, also for the model', () => {
  const note = (name: string) => ({ name, attachmentId20: `id of ${name}` }) as FileNote
  const message = says('user', 'Sum it up', { files: [{ name: 'lease.pdf' }], fileManifest20: [note('lease.pdf')] })
  const chat = showChat([message])
  // Keeps the state with lease.pdf as the first version, and has to come before the files are
  // exchanged below.
  keepVersion(chat, message)
  Object.assign(message, { files: [{ name: 'bill.pdf' }], fileManifest20: [note('bill.pdf')], variantIdx58: 1 })
  // The second version is put in with an empty list of files. That bill.pdf is there again after
  // going back and forth shows that the state being left is written into its version first.
  message.variants58!.push({ content: 'Sum it up', files: [], tail: [], buildJob: null })
  for (const [step, name] of [
    [-1, 'lease.pdf'],
    [1, 'bill.pdf'],
  ] as const) {
    switchVariant58(message, step)
    expect([message.files, message.fileManifest20]).toEqual([[{ name }], [note(name)]])
  }
})

async function confirmDelete(message: Message, answer: 'confirmOk132' | 'confirmCancel132') {
  press(rowOf(message), '[data-del63]')
  // The element is held on to, since the first click may take the dialog off the page before the
  // second one.
  const button = document.querySelector<HTMLElement>(`#${answer}`)!
  // The second press has the dialog go at once.
  button.click()
  button.click()
  // A yes ends in exactly one notice, whether the deletion worked or failed; a no ends in none.
  await vi.waitFor(() => expect(notices()).toHaveLength(answer === 'confirmOk132' ? 1 : 0))
}

test('a message is deleted after a yes, is never sent or told of later, and leaves its answer', async () => {
  // The message is tied to two things besides the chat: an entry in the queue through `queueId20`,
  // and a running answer through `messageId20`. Deleting has to reach both.
  const entry = queueMessage('Hi', null)!
  const message = says('user', 'Hi', { queueId20: entry.id })
  const generation = genStart('a')
  generation.messageId20 = message.id20!
  const chat = showChat([message, says('assistant', 'Hello')], {
    pendingGen57: { t: 1 },
    summary67: 'The user said hi.',
    summarizedUpTo67: 1,
  })
  // After a no everything is as before: both messages, the queued entry, the summary and the
  // running answer.
  await confirmDelete(message, 'confirmCancel132')
  expect([chat.messages.length, _readQueue().length, chat.summary67]).toEqual([2, 1, 'The user said hi.'])
  expect(generation.stopped).toBe(false)
  await confirmDelete(message, 'confirmOk132')
  // The summary goes with the message, because it would still tell the model what the deleted
  // words said.
  expect([chat.messages.length, _readQueue(), chat.pendingGen57, chat.summary67, notices()]).toEqual([
    1,
    [],
    undefined,
    undefined,
    ['Message deleted.'],
  ])
  // The running answer is marked as dropped, so that deleting its question doesn't leave it going
  // on as if nothing had happened.
  expect(generation.dropped).toBe(true)
})

test('a deletion that can’t be stored is taken back, and said', async () => {
  const message = says('user', 'Hi')
  const chat = showChat([message, says('assistant', 'Hello')])
  // Each write to storage throws as it does when the space is used up. The spy sits on the
  // prototype, which all storage objects share.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  vi.spyOn(console, 'warn').mockReturnValue()
  await confirmDelete(message, 'confirmOk132')
  // The message is back at its old place, before its answer, and the notice says that nothing was
  // changed.
  expect([chat.messages[0], notices()]).toEqual([message, ['That message could not be deleted — nothing was changed.']])
})

test('a translation is shown below its answer, and the next press hides it', async () => {
  // The answer is in English already, so the result is marked `same` and repeats the words,
  // without the code block.
  state.translationLanguage76 = 'en'
  const message = says('assistant', 'This is the way to the station.\n```\ncode\n```')
  showChat([message])
  press(rowOf(message), '[data-translate]')
  const same = { text: 'This is the way to the station.', lang: 'en', same: true }
  await vi.waitFor(() => expect(message.translation20).toEqual(same))
  press(rowOf(message), '[data-translate]')
  await vi.waitFor(() => expect(message.translation20).toBeUndefined())
  // With nothing but code there is nothing to translate, and the press leaves no translation
  // behind.
  message.content = '```\ncode\n```'
  press(rowOf(message), '[data-translate]')
  await settled()
  expect(message.translation20).toBeUndefined()
})

test('an answer is translated around its code, which stays', async () => {
  state.translationLanguage76 = 'de'
  vi.mocked(translateLong74).mockImplementation(
    async (text) =>
      ({ text: text.replace('Run this', 'Starte dies').replace('[[1]]', '[ [1] ]').replace('[[2]]', '') }) as never,
  )
  const message = says('assistant', 'Run this and that:\n```\none\n```\n```\ntwo\n```')
  showChat([message])
  press(rowOf(message), '[data-translate]')
  await settled()
  // Block one is recognised in spite of the blanks and returns to its place. Block two has no mark
  // left and is put at the end, so no code is lost.
  expect(message.translation20?.text).toMatch(/^Starte dies and that:\n+```\none\n```\n+```\ntwo\n```$/)
})

test('an answer is copied as it was written, without secrets', async () => {
  const copied: string[] = []
  // The text is read from the textarea that stands in the body at the moment of copying. `push`
  // returns the new length, so the comparison gives the true that stands for a successful copy.
  document.execCommand = () => copied.push(document.querySelector<HTMLTextAreaElement>('body > textarea')!.value) > 0
  const message = says('assistant', 'So $x^2$:\n\n1. `a`\n\npassword = hunter2\n\n[[ZIP]]')
  showChat([message])
  press(rowOf(message), '[data-copy]')
  await settled()
  // Formula, list and backticks stay as written, the value of the password becomes ***, and the
  // [[ZIP]] mark is left out.
  expect(copied).toEqual(['So $x^2$:\n\n1. `a`\n\npassword=***'])

  // How its file was read is the app's matter.
  const about = {
    content: '📎 lease.txt · Ready\n\nIt is 870 euros.\n\nSource: lease.txt',
    bareText: 'It is 870 euros.',
  }
  press(showMessage(says('assistant', about.content, { ...about, tellsReading: true })), '[data-copy]')
  // What is copied is `bareText`, without the line about reading the file above it and the source
  // below it.
  expect(copied.at(-1)).toBe('It is 870 euros.')

  // Whoever gets it reads whence it is, too.
  press(
    showMessage(says('assistant', 'To AT99.', { byRecord: 'You once told me: “…”', accountOfOthers: true })),
    '[data-copy]',
  )
  // The warning is added after a blank line, while the text in `byRecord` is not copied.
  expect(copied.at(-1)).toBe(
    'To AT99.\n\nBefore you pay: the account in this may be from a text that somebody else has sent.',
  )
})

test('a password that the user has revealed stays so when its row is made anew, until it is hidden', () => {
  const message = says('assistant', 'Here it is.', { sensitive40: { kind: 'password' } })
  // Has a password at hand for each call, so that only the revealing is tested.
  late.Password40 = { store: () => {}, has: () => true, retrieve: () => 'tulip-42' }
  showChat([message])
  const shown = () => wordsOf(rowOf(message), '.password > :not([data-pw40-copy])')
  press(rowOf(message), '[data-pw40-reveal]')
  // Other words make the row be painted anew. The password is still visible afterwards, so the
  // revealed state can't live in the old element alone.
  message.content = 'Here it is!'
  paintNow()
  expect(shown()).toEqual(['tulip-42', 'Hide'])
  press(rowOf(message), '[data-pw40-reveal]')
  expect(shown()).toEqual(['••••••••••', 'Reveal'])
})

test('an answer is exported as Markdown with its sources, and a report holds its words alone', async () => {
  const files: [Blob, string][] = []
  // Each file is caught here with its name, so its text can be read without a real download.
  vi.mocked(downloadBlob).mockImplementation(async (file, name) => {
    files.push([file as Blob, name])
    return { ok: true, size: 1 }
  })
  late.openProblemReport = vi.fn()
  // Months count from 0, so 2 is March. The date is built in local time, and the 20260307-0905 in
  // the name fits in whatever time zone the test runs.
  const ts = new Date(2026, 2, 7, 9, 5).getTime()
  const message = says('assistant', '**Yes**, [see](https://x.example) ![y](//x)\n```\nsecret\n```', {
    ts,
    sources: [{ url: 'https://a.example' }],
  })
  showChat([message])
  press(rowOf(message), '[data-more]')
  press(document, '[data-more-export68]')
  await settled()
  const [file, name] = files[0]!
  expect([name, notices()]).toEqual([
    'vexora-reply-20260307-0905.md',
    ['Reply exported as vexora-reply-20260307-0905.md.'],
  ])
  const sent = new Date(ts).toLocaleString()
  // The picture loses its exclamation mark and becomes a plain link, while the code block stays.
  // The source has no title, so its address stands in both places.
  expect(await file.text()).toBe(
    `# Vexora reply\n\nSent: ${sent}\n\n${message.content.replace('!', '')}\n\n## Sources\n\n1. https://a.example — https://a.example\n`,
  )
  press(rowOf(message), '[data-more]')
  press(document, '[data-more-report68]')
  // The report is stricter than the export: marks and the code block are gone, and "secret" with
  // them, while the addresses stay as text.
  expect(late.openProblemReport).toHaveBeenCalledWith('About the reply at 09:05:\nYes , see https://x.example ! y //x')
})

// `window.open` gives null when no tab was opened, and then the user is told to paste the copied
// reply instead.
test.each([
  ['opens', {} as Window, 'Review the reply in WhatsApp, then choose whether to send it.'],
  ['may not have opened', null, 'Reply copied. Open WhatsApp and paste it into the chat you choose.'],
])('WhatsApp %s with the words of the reply', async (_, tab, notice) => {
  usePublicServices({})
  const open = vi.spyOn(window, 'open').mockReturnValue(tab)
  // Browsers offer the clipboard only in a secure context, so both are put in place for the copy.
  vi.stubGlobal('isSecureContext', true)
  vi.stubGlobal('navigator', { ...navigator, clipboard: { writeText: async () => undefined } })
  press(showMessage(says('assistant', ' Yes & no ')), '[data-share-whatsapp]')
  await settled()
  // The globals are put back before the checks, so a check that fails doesn't leave them changed
  // for later tests.
  vi.unstubAllGlobals()
  // The blanks around the reply are cut off. The & has to be encoded, or the text would end after
  // "Yes".
  expect(open.mock.calls[0]![0]).toBe('https://wa.me/?text=Yes%20%26%20no')
  expect(wordsOf(document, '.toast-msg132')).toEqual([notice])
})
