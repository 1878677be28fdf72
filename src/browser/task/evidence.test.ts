/*
 * Pins down how lines of a page are judged against what a task asks: which of them are menus,
 * which answer the question, and which goals are then met or still open. Tasks, goals, runs and
 * pages come from small builders, so a case states only what matters to it. Several tests change
 * one thing at a time, such as the deeds of the run or the text of the page, to show which of them
 * turns the result.
 */
import { expect, test } from 'vitest'
import {
  lvAskAnswerGoal26,
  lvAskShapedTask24,
  lvRememberSnap21,
  lvSent28,
  lvVerifyEligible19,
} from '#browser/task/ask-goals'
import {
  goalsWithAnswer,
  lvAnswerLine25,
  lvAnswerPresent23,
  lvAskGate25,
  lvFoundLineOK25,
  lvIsMenuLine25,
  lvUnmetNames24,
  questionOf,
} from '#browser/task/evidence'
import { goalOf, pageOf, runOf, saying, taskOf } from '#browser/task/judging.fixture'
import { lineOf } from '#browser/task/page-lines'

const france = 'what is the capital of France'

// Numbers that count up one by one are taken for page links, while 7 12 31 may be content. A menu
// word inside a sentence doesn't make the line a menu.
test.each([
  [true, 'Settings Help Privacy|Ctrl K|New Chat ⌘|Einstellungen · Hilfe|设置|1 2 3 4'],
  [false, 'Privacy settings changed in 2024|Paris|巴黎|Die Hilfe kam aus Wien|14:15|7 12 31'],
])('menus (%s): %s', (isMenu, lines) => {
  // Collects the lines that are judged the wrong way, so a failure shows these lines and not just
  // a false.
  expect(lines.split('|').filter((line) => lvIsMenuLine25(lineOf(line)) !== isMenu)).toEqual([])
})

// Progress notes, echoes of the question and the names of buttons must not pass as answers. What
// counts depends on the question: a time such as 12:04 doesn't answer which city is the capital,
// but 9:30 answers when a shop opens.
test.each([
  [true, france, 'Paris.|The capital of France is Paris.|It has been Paris since 987'],
  [
    false,
    france,
    'Thinking...|Generating answer|France capitals|You: what is the capital of France?|New chat|12:04|Something went wrong. Try again|shop.example',
  ],
  [true, 'how many moons does Mars have', 'Moons: 2'],
  [true, 'Was ist die Hauptstadt von Frankreich', 'Paris|Die Hauptstadt von Frankreich ist Paris'],
  [
    false,
    'Was ist die Hauptstadt von Frankreich',
    'Denkt nach …|Bitte warten|Du: Was ist die Hauptstadt von Frankreich?',
  ],
  [true, '法国的首都是哪里', '巴黎|法国的首都是巴黎。'],
  [false, '法国的首都是哪里', '正在思考…|法国的首都是哪里？|新聊天'],
  [true, 'when does the shop open', '9:30'],
])('answers (%s) to "%s"', (isAnswer, asked, lines) => {
  const question = questionOf(asked, taskOf(''))
  expect(lines.split('|').filter((line) => lvAnswerLine25(lineOf(line), question) !== isAnswer)).toEqual([])
})

// The same task and run go through three looks at the page, so later looks can build on what was
// remembered before. The menu is there from the start and never counts, and after sending, the
// echo and the “Thinking…” line don't either; only “Paris.” is left.
test('an answer is what has come since the question was sent', () => {
  const task = taskOf(`ask the chat ${france}`, [goalOf('Read the answer')])
  const run = runOf()
  // The page is remembered before it is judged, at each look.
  const look = (text: string) => {
    const page = pageOf(text)
    lvRememberSnap21(task, page, run)
    return lvAnswerPresent23(task, run, page)
  }
  const menu = 'Shop, the friendly chat\nTips for travellers\nNew Chat'
  expect(look(menu)).toEqual([])
  // Without these two deeds the run would hold no sign that the question was ever sent.
  run.performed.push({ kind: 'type', text: france, tag: 'textarea' }, { kind: 'click', text: 'Send', tag: 'button' })
  expect(look(`${menu}\nYou: ${france}?\nThinking…`)).toEqual([])
  expect(look(`${menu}\nYou: ${france}?\nParis.`)).toEqual(['Paris.'])
})

// Neither run has done anything, so the page alone has to show that the question was put. “You:”
// in front of it does that; the same words without it could be a heading.
test('a page that was answered before needs the question as it was sent', () => {
  const task = taskOf('ask for the capital', [goalOf('Ask it', saying(france))])
  expect(lvAnswerPresent23(task, runOf(), pageOf(`You: ${france}?\nParis.`))).toEqual(['Paris.'])
  expect(lvAnswerPresent23(task, runOf(), pageOf(`${france}?\nParis.`))).toEqual([])
})

// Only the third goal is the answer itself. With it the two steps before count as reached, but not
// the download or the dialog after it. Among the unmet names these three goals appear as one, “the
// answer to your question”.
test('an answer proves the steps to it, and is what they were for', () => {
  const goals = [
    goalOf('Open the chat', { type: 'url', host: 'chat.example' }),
    goalOf('Type the question'),
    goalOf('Read the response'),
    goalOf('Download the file', { type: 'download' }),
    goalOf('Close the dialog'),
  ]
  const task = taskOf(`ask ${france}`, goals)
  expect(goals.filter((goal) => lvAskAnswerGoal26(goal, task))).toEqual([goals[2]])
  expect(goalsWithAnswer(task)).toEqual([goals[0], goals[1], goals[2]])
  expect(lvUnmetNames24(task)).toEqual(['the answer to your question', 'Download the file', 'Close the dialog'])
})

// The goal is marked done in all three cases. It is reopened only where a question was sent and
// the last page shows nothing after it; with “Paris” below, or with nothing sent, the tick stands.
test('a ticked answer that the last page lacks is open again', () => {
  const answer = goalOf('Read the answer', saying('capital'), 'done')
  const task = taskOf(`ask ${france}`, [answer], { finalSnapText21: `You: ${france}?`, taken: ['Sent?'] })
  const run = runOf(`type ${france}`, 'key Enter')
  expect(lvAskGate25(task, run)).toEqual([answer])
  expect(lvAskGate25({ ...task, finalSnapText21: `You: ${france}?\nParis` }, run)).toEqual([])
  // Read off a page, without a question to it.
  expect(lvAskGate25({ ...task, taken: [] }, runOf())).toEqual([])
})

test('only what tells something is a finding', () => {
  const task = taskOf(france, [goalOf('See it', saying('Paris'), 'done')])
  const lines = ['What is the capital of France?', 'Shop', 'Privacy', '', 'Paris, capital of France', 'Send']
  expect(lines.filter((line) => lvFoundLineOK25(task, line))).toEqual(['Paris, capital of France', 'Send'])
})

// Clicking into a field, opening a menu or typing alone sends nothing. A send button, the Enter
// key, or an arrow clicked after typing does.
test('what was sent', () => {
  const sent = (...deeds: string[]) => lvSent28(taskOf(''), runOf(...deeds))
  expect([sent('click Ask me anything'), sent('click Menu'), sent('type Ann')]).toEqual([false, false, false])
  expect([sent('click Send'), sent('key Enter'), sent('type lamps', 'click →')]).toEqual([true, true, true])
})

// Having typed something and lacking only the expected words makes waiting worthwhile. It isn't if
// the run has merely navigated, if a goal about the address is open too, or if there are no goals
// at all.
test('waiting longer is worth it only for words that may still come', () => {
  const words = goalOf('See the answer', saying('Paris'))
  const eligible = (goals = [words], ...deeds: string[]) => lvVerifyEligible19(taskOf(france, goals), runOf(...deeds))
  expect(eligible([goalOf('Type the question'), words], 'type it')).toBe(true)
  expect(eligible([words], 'navigate a.example')).toBe(false)
  expect(eligible([words, goalOf('Be there', { type: 'url', host: 'a.example' })], 'type it')).toBe(false)
  expect(eligible([], 'type it')).toBe(false)
})

// Orders to open or buy are the counterpart here, in the same languages as some of the questions.
test('what asks something', () => {
  const asks = (text: string) => lvAskShapedTask24(taskOf(text))
  const asking = `${france}|finde heraus, was die Lampe kostet|¿cuánto cuesta la lámpara?|告诉我价格`
  const others = 'open the weather site|open chat.example|buy the lamp|Kaufe die Lampe|compra la lámpara|购买这盏灯'
  expect(asking.split('|').filter((text) => !asks(text))).toEqual([])
  expect(others.split('|').filter(asks)).toEqual([])
})

// The goal expects words that the question itself contains, so its echo would satisfy the goal if
// it weren't left out.
test('in a conversation that was there already, the question is no part of its answer', () => {
  const task = taskOf('Ask what the capital of France is', [goalOf('Ask it', saying('capital of France'))])
  const text = 'Chats\nYou: what is the capital of France\nParis.'
  expect(lvAnswerPresent23(task, runOf(), { text })).not.toContain('You: what is the capital of France')
  expect(lvAnswerPresent23(task, runOf(), { text })).toContain('Paris.')
})

// The heading shares only two words with the question, and the third line is the statement turned
// into a question, so neither counts. Once something was sent, even the full statement is refused,
// because the page could be repeating what was typed.
test.each([
  ['Tell me whether the shop is open on Sunday', 'The shop is open on Sunday', 'Shop open'],
  ['Sag mir, ob der Laden am Sonntag offen ist', 'Der Laden ist am Sonntag offen', 'Laden offen'],
])('a yes has the words of its question: %s', (instruction, answer, heading) => {
  const isFound = (line: string, more = {}) => lvFoundLineOK25(taskOf(instruction, [], more), line)
  expect([answer, heading, `${answer}?`].map((line) => isFound(line))).toEqual([true, false, false])
  // Once it was asked there, it may be the question.
  expect(isFound(answer, { taken: ['Sent?'] })).toBe(false)
})
