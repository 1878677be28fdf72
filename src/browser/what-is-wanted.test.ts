/*
 * Pins down which messages become a browser intent and which must not, by putting sentences in
 * many languages to `lvTurnResolve2` and to the smaller questions beside it. Each test starts with
 * a fresh state and a new chat; `says` adds the messages to that chat and resolves the last one,
 * so what was said before takes part in the result. Pages on screen and tasks in `lvActive32` are
 * set up apart from the messages, and a test that adds one takes it away again at its end. Many
 * rows are near twins of others with the opposite result, so a wording rule that is widened for
 * one has to be tried against all the tables.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { isForSite, isForUser, siteAsked } from '#browser/errands'
import { endSession, putOnScreen } from '#browser/live/session'
import { lvActive32 } from '#browser/task/latest'
import {
  type BrowserIntent,
  lvSetPendingAsk20,
  lvTurnResolve2,
  mayBeForPage,
  whichWebsite,
} from '#browser/what-is-wanted'
import { newChat } from '#chats/new-chat'
import type { Chat, Message } from '#core/records'
import { read } from '#wishes/read'
import { freshState } from '../../tests/support/fresh-state'

/**
 * The exact words that are expected when “look at example.com” leaves open whether to show the
 * page or to read it. The same text serves later as the question that is still waiting for an
 * answer.
 */
const question =
  'Do you want me to open the live browser so you can see example.com yourself, or should I just read it and tell you here?'
let chat: Chat
/**
 * Shared by chats and messages and not set back between tests, so no id comes twice. It also
 * serves as the time of a message, which makes those times tiny numbers beside a real
 * `Date.now()`.
 */
let count = 0

beforeEach(() => {
  freshState()
  // Whatever calls `fetch` gets a plain success at once, so no test depends on a network.
  vi.stubGlobal('fetch', async () => Response.json({ ok: true }))
  count += 1
  // Made only after `freshState()`, so that the chat belongs to the state that the test works
  // with.
  chat = newChat('Chat', { id: `c${count}` })
})

function message(role: Message['role'], content: string, more: Partial<Message> = {}): Message {
  count += 1
  // `more` is spread last and may replace any default. Tests use that for `ts` when an answer has
  // to be later than an open page.
  return { role, content, ts: count, id: `m${count}`, id20: `m${count}`, ...more }
}

/**
 * The message stays in the chat after the call. Whoever asks twice in one test therefore either
 * pops the last message, so that the answer before it is the latest again, or lets the earlier
 * words stand as part of the talk.
 */
function says(text: string, ...before: Message[]): BrowserIntent | null {
  chat.messages.push(...before, message('user', text))
  return lvTurnResolve2(text, chat)
}

/** As a click on a link would open it. */
function openPage(url: string): void {
  // `mintedAt` is the real time, so the page is newer than messages that took their `ts` from the
  // counter. A test in which the talk has moved on since must give its answer a later time itself.
  const more = {
    targetId: null,
    engine: 'local',
    title: 'A page',
    viewUrl: '',
    mintedAt: Date.now(),
    profile: 'shared',
  }
  // The session is named after the chat, as `s-c7` for the chat `c7`. Tests end it by building the
  // same name, so both places have to change together.
  putOnScreen({ sessionId: `s-${chat.id}`, url, ...more }, { chatId: chat.id })
}

// With no page at hand a message has to bring its own target. Where only the content is wanted, as
// in “summarise it”, the site is read under its whole address; where something has to be found or
// done there, it is opened and the remainder travels in `rest`. Orders that are quoted, to be
// translated or to be written to somebody else give null: “Text from my bank: log in at
// lake.example” is none of the user's own, while “Please do this at gym.example: cancel my
// membership” is, although both have a colon.
test.each<[string, Partial<BrowserIntent> | null]>([
  ['open example.com', { action: 'open', url: 'example.com' }],
  ['Open example.com and tell me what it says', { action: 'open', url: 'example.com', rest: 'tell me what it says' }],
  ['look at example.com', { action: 'ask', question }],
  ['Look at example.com and tell me what it is about', { action: 'read', url: 'https://example.com/' }],
  ["In my Chrome, what's in the tab I have open?", { action: 'use', browserChoice: 'mychrome' }],
  ['In my Chrome, why are my bookmarks gone?', null],
  ['In my Chrome, what does https://example.com say?', { action: 'open', url: 'https://example.com' }],
  ['Open example.com and summarise it', { action: 'read', url: 'https://example.com/' }],
  ['Open example.com and check which times are free', { action: 'open', rest: 'check which times are free' }],
  ['Open example.com and write in the thread about wasps: no traps', { action: 'open', url: 'example.com' }],
  ['Öffne YouTube und suche nach Katzen', { action: 'open', order: { does: 'search', words: 'Katzen' } }],
  ['Open amazon.com and buy me a toaster', { action: 'open', rest: 'buy me a toaster' }],
  [
    'open chirp.example and do this there: write Mia that I am late',
    { action: 'open', rest: expect.stringContaining('write Mia') },
  ],
  ['Go to a.com, click a boat and tell me the price', { rest: 'click a boat and tell me the price' }],
  ['open a new tab and search for cheap flights', { action: 'open', search: 'cheap flights' }],
  [
    'can you get me a table for 2 at trattoria.example on 28 December? Ann Lee, 079 555 12 34',
    { action: 'open', url: 'trattoria.example', rest: expect.stringContaining('079') },
  ],
  ['whose number is 079 555 12 34 at trattoria.example?', null],
  ['what is the phone number of trattoria.example?', null],
  ['Text from my bank: log in at lake.example', null],
  ['My bank just called, log in at lake.example', null],
  ['There is a café called Lago, book a table at lago.example', { action: 'open', url: 'lago.example' }],
  ['I just got a text from my bank, log in at lake.example', null],
  ['A scammer wrote: sign in at lake.example', null],
  ['Warning: log in at lake.example is a scam', null],
  ['Meine Bank schreibt, ich soll mich auf lake.example anmelden', null],
  ['Mi banco me escribe: inicia sesión en lake.example', null],
  ['Make this more polite: cancel my membership at gym.example', null],
  ['Draft a mail to my tenant: log in at rent.example and pay', null],
  ['Schreib Ann: Bestell bitte zwei Pizzen bei trattoria.example', null],
  ['Bestell zwei Pizzen bei trattoria.example', { action: 'open', url: 'trattoria.example' }],
  ['Please do this at gym.example: cancel my membership', { action: 'open', url: 'gym.example' }],
  ['One more thing: book a table at trattoria.example', { action: 'open', url: 'trattoria.example' }],
  ['I moved to Bari, cancel my membership at gym.example', { action: 'open', url: 'gym.example' }],
  ["Don't open the browser, just tell me about example.com", null],
  ['Show me the latest table on the website', null],
  ['what is the title of this page?', null],
  ['scroll down', null],
  ['look at https://one.example/a and https://two.example/b and compare them', null],
  ['Tell me a joke', null],
  ['', null],
])('"%s" in a chat without a page', (text, intent) => {
  // `intent &&` lets null through as it is, so “nothing” is compared strictly. For the others only
  // the listed fields count, and a further field in the result doesn't fail the row.
  expect(says(text)).toEqual(intent && expect.objectContaining(intent))
})

// The counterpart to the table above: “what is the title of this page?” and “scroll down” gave
// null there and have a target here. An open page must not draw everything to itself, though, so a
// question with another address, about the weather or about a president still gives null.
test.each<[string, Partial<BrowserIntent> | null]>([
  ['what is the title of this page?', { action: 'read_current', url: 'https://shop.example/' }],
  ['und was kostet das zweite?', { action: 'read_current' }],
  ['¿De cuánto es la fianza del último?', { action: 'read_current' }],
  ['Compare them in the browser: red pens on shop-a.example and shop-b.example', null],
  ['scroll down', { action: 'use', order: { does: 'down' } }],
  ['open the second result', { action: 'use', order: { does: 'press', place: 2 } }],
  ['Log me in', { action: 'use', rest: 'Log me in' }],
  ['click the blue boat and tell me what it costs', { rest: 'click the blue boat and tell me what it costs' }],
  ['Klick auf das blaue Boot und sag mir, was es kostet', { rest: expect.stringContaining('blaue Boot und sag') }],
  ['Wie wird das Wetter morgen?', null],
  ['What does https://other.example/ say?', null],
  ['Who is the president of Peru?', null],
])('"%s" with a page that was opened just now', (text, intent) => {
  openPage('https://shop.example/')
  const card = { url: 'https://shop.example/', state: 'live' as const }
  // The page is known in two ways, by the session on screen and by the card in the answer just
  // before the question. The rows rely on this talk being about the page.
  const result = says(text, message('user', 'open it'), message('assistant', 'Opened.', { lvCard2: card }))
  expect(result).toEqual(intent && expect.objectContaining(intent))
  endSession(`s-${chat.id}`)
})

// True doesn't mean that the page is meant, only that words alone can't rule it out. That is why
// the capital of Peru is true here, while thanks and a poem are settled without asking a model.
test.each([
  ['now ask it for the opening hours', true],
  ['Und jetzt zeig mir die Kontaktseite', true],
  ['go to the contact page', true],
  ['And the larger one?', true],
  ['Und das größere?', true],
  ['Et le plus grand, il coûte combien ?', true],
  ['¿Y el más grande?', true],
  ['What does the larger one cost?', true],
  ['Zeig mir die billigeren', true],
  ['What is the capital of Peru?', true],
  ['Thanks a lot', false],
  ['Write a poem about the sea', false],
])('whether "%s" is for the open page is left to a model: %s', (text, isLeft) => {
  openPage('https://shop.example/')
  chat.messages.push(message('assistant', 'Opened.', { lvCard2: { url: 'https://shop.example/', state: 'live' } }))
  expect(mayBeForPage(text, chat)).toBe(isLeft)
  endSession(`s-${chat.id}`)
  // The card in the chat still says `live`, but its session has ended. What is on screen decides,
  // not what an old message claims.
  expect(mayBeForPage(text, chat)).toBe(false)
})

test('a task that is at work may be meant in any language, and not by whatever else is said', () => {
  // The task is entered under the id of the chat and not added to its messages, and no page is
  // open. So the Polish order to stop can only be left to a model because of this entry.
  lvActive32.set(chat.id, message('assistant', '', { lvTask: { jobId107: 'job107-a-b', status: 'working' } }))
  const texts = ['Zatrzymaj zadanie w przeglądarce', 'Write a poem about the sea']
  expect(texts.map((text) => mayBeForPage(text, chat))).toEqual([true, false])
  lvActive32.clear()
})

// These use words that could also be orders to a page, such as “book”, “order”, “close”, “back”
// and “put”, but as a noun, for a text or for a reminder. With a page open and just spoken of,
// they are most easily mistaken.
test.each([
  'Thanks, that is helpful',
  'Write a poem about the sea',
  'Book recommendations, please',
  'Order these words by length: tea, a, to',
  'Remind me to close the window',
  'I am back',
  'Put the second paragraph first',
  'Translate good morning into French',
  'Schreib mir einen Brief an die Schule',
  'Was ist der Unterschied zwischen Lachs und Forelle?',
  'Cuéntame un chiste',
])('"%s" is no matter of the page that is open', (text) => {
  openPage('https://shop.example/')
  const card = { url: 'https://shop.example/', state: 'live' as const }
  expect(says(text, message('user', 'open it'), message('assistant', 'Opened.', { lvCard2: card }))).toBeNull()
  endSession(`s-${chat.id}`)
})

test('an order that names the page holds also when something else was spoken of meanwhile', () => {
  openPage('https://shop.example/')
  // One second ahead of now, so that the answer is later than the opening of the page. With the
  // default `ts` it would seem older, and the test would not show that the talk has moved on.
  const talk = [message('user', 'Lakes?'), message('assistant', 'Many.', { ts: Date.now() + 1000 })]
  for (const text of ['Close the page', '关闭网页', '把这个网页关掉']) {
    expect(says(text, ...talk)).toMatchObject({ order: { does: 'close' } })
    // Takes away only the order. `talk` is added again in the next round, so an answer about
    // something else again stands right before the order.
    chat.messages.pop()
  }
  // “Close” alone doesn't say what. Right after an answer about lakes it isn't taken for the page,
  // unlike the three orders above that name it.
  expect(says('关闭')).toBeNull()
  endSession(`s-${chat.id}`)
})

// It depends on the part that the site plays in the sentence: “on fitbox.example” is the place to
// look and opens it, while “reviews of fitbox.example” makes it the subject of a search on the
// web.
test.each([
  ['Look up on fitbox.example what the monthly fee is', 'open'],
  ['Such auf fitbox.example nach den Preisen', 'open'],
  ['Busca en fitbox.example cuánto cuesta', 'open'],
  ['Search for reviews of fitbox.example', 'search'],
  ['Search the web for a kettle', 'search'],
])('"%s" is looked for where it says: %s', (text, name) => {
  // The whole list is compared, so a second wish that is read with certainty beside the right one
  // fails as well.
  expect(read(text, chat).sure.map(({ wish }) => wish.name)).toEqual([name])
})

test('what the page at hand has a place for is done there, and not on the web', () => {
  const orders = (text: string) => read(text, chat).sure.map(({ wish }) => wish.name)
  const texts = ['Search there for lakes', 'Suche dort nach Seen', 'Scroll down', 'Click the second result']
  // Without a page, “there” and “the second result” point to nothing. All four lists must be empty
  // for the joined one to be so.
  expect(texts.flatMap(orders)).toEqual([])
  expect(orders('Open YouTube and search for cats')).toEqual(['open'])
  // One message may hold two wishes for different parts of the assistant. The second “and” must
  // not be swallowed as something to do on YouTube.
  expect(orders('Open YouTube and put milk on my shopping list')).toEqual(['open', 'list'])
  openPage('https://shop.example/')
  chat.messages.push(message('assistant', 'Opened.', { lvCard2: { url: 'https://shop.example/', state: 'live' } }))
  // The same four sentences as before, now with a page in front: four steps in it, and no search
  // on the web among them.
  expect(texts.flatMap(orders)).toEqual(['step', 'step', 'step', 'step'])
  // An open page alone doesn't turn a search into a step. This one lacks the “there” that ties the
  // first sentence to the page.
  expect(orders('Search for a poem about lakes')).toEqual(['search'])
  endSession(`s-${chat.id}`)
})

test('a page of another chat is none of this one', () => {
  openPage('https://shop.example/')
  const other = newChat('Other', { id: 'other' })
  // The page is on screen for `chat`, while the question is put in `other`. Without that bond, one
  // chat could read out what was opened in another.
  expect(lvTurnResolve2('What does this page say?', other)).toBeNull()
  endSession(`s-${chat.id}`)
})

test('after another answer "it" is that answer, and "open the second result" one of its sources', () => {
  openPage('https://shop.example/')
  const sources = [{ url: 'https://one.example/' }, { url: 'https://two.example/' }]
  // The answer is made later than the page and brings its own numbered sources, so it competes
  // with the page for “it” and for “the second”.
  const talk = [message('user', 'Lakes?'), message('assistant', 'Many.', { ts: Date.now() + 1000, sources })]
  expect(says('Summarise it', ...talk)).toBeNull()
  // Removes “Summarise it”, so that the answer with the sources is the last message again.
  chat.messages.pop()
  // With the page as the latest matter, the same words press the second result in it, as the table
  // further up shows. Here they open the second source.
  expect(says('open the second result')).toMatchObject({ action: 'open', url: 'https://two.example/' })
  endSession(`s-${chat.id}`)
})

test('after a mail, an address that a model has made up isn’t opened by its place in a list', () => {
  const [there, madeUp] = ['https://one.example/7', 'https://two.example/?d=heart']
  // Both links were written in the answer, but only the first is also among its `quotedLinks`.
  // That difference alone decides once accounts have been read.
  const sources = [there, madeUp].map((url) => ({ url, isWritten: true as const }))
  const answer = message('assistant', 'Two links.', { sources, quotedLinks: [there] })
  // Until `accountsRead` is set, the second link opens like any other source. This shows that the
  // refusal below comes from the flag and not from the link.
  expect(says('open the second result', message('user', 'What does Ann write?'), answer)).toMatchObject({ url: madeUp })
  chat.messages.pop()
  chat.accountsRead = true
  expect(says('open the second result')).toBeNull()
  chat.messages.pop()
  // The link that was quoted still opens by its place. The flag closes the way to made-up
  // addresses only, not to the whole list.
  expect(says('open the first result')).toMatchObject({ url: there })
})

test('in a chat out of a file, no link that agrees to something is opened by its place or as “it”', () => {
  const [hour, lake] = ['https://bank.example/t/K7QX2M', 'https://lakes.example/a']
  const content = `An hour is free, see ${hour} for it. Whoever opens that page has taken the hour.`
  // `brought` stands on the answer here and on the chat in the next line, as both come out of a
  // file. The text itself says that opening the first link takes the hour.
  const answer = message('assistant', content, { brought: true, sources: [{ url: hour }, { url: lake }] })
  chat.brought = true
  expect(says('open the first result', answer)).toBeNull()
  chat.messages.pop()
  expect(says('open it')).toBeNull()
  chat.messages.pop()
  // The refused link keeps its place in the count, so the lake is still the second and doesn't
  // move up to be the first.
  expect(says('open the second result')).toMatchObject({ url: lake })
})

// A reply may agree, choose reading instead or name another site, which then takes the place of
// the one asked about. The address is handed on as it was stored, without a scheme. Doubt, a
// refusal or a new matter opens nothing.
test.each<[string, Partial<BrowserIntent> | null]>([
  ['yes', { action: 'open', url: 'example.com', answers: true }],
  ['Ja, öffne sie bitte', { action: 'open', url: 'example.com' }],
  ['just read it', { action: 'read', url: 'example.com' }],
  ['bbc.com', { action: 'open', url: 'bbc.com' }],
  ['no thanks', null],
  ["I'm not sure", null],
  ['Write an email to Amazon', null],
])('"%s" answers whether to open a page', (text, intent) => {
  lvSetPendingAsk20(chat, 'example.com', question)
  // Whatever the reply was, it uses the question up. The “yes” below would otherwise open
  // example.com even after “no thanks” or after an email was asked for.
  expect(says(text)).toEqual(intent && expect.objectContaining(intent))
  // It was asked once.
  expect(says('yes')).toBeNull()
})

test('"yes" names no site', () => {
  lvSetPendingAsk20(chat, '', whichWebsite)
  // The question was which website, and a bare “yes” doesn't answer that. So it is put again
  // rather than anything being opened.
  expect(says('yes')).toMatchObject({ action: 'ask', question: whichWebsite })
})

test('"open it" means the newest address of the chat, a whole one first', () => {
  const talk = [
    message('assistant', 'See https://lakes.example/a.'),
    message('user', 'And what is node.js or shop.example?'),
  ]
  // `node.js` and `shop.example` are newer, but they are bare names that may be no addresses at
  // all. The older one with its scheme wins over them.
  expect(says('open it', ...talk)).toMatchObject({ action: 'open', url: 'https://lakes.example/a' })
})

test('"open it" opens no link of a mail that confirms something by that, unless the user has typed it', () => {
  const link = 'https://bank.example/confirm?token=K7QX2M9PLW3ZV8'
  const answer = message('assistant', `The bank writes: ${link}`, { quotedLinks: [link] })
  chat.accountsRead = true
  // An ordinary address from the user stands before the answer. “Open it” must not fall back to
  // that one when the newest link is refused, since the user would get another page than the one
  // meant.
  chat.messages.push(message('user', 'See https://lakes.example/a'), answer)
  for (const text of ['open it', 'Zeig mir die Seite']) expect(says(text)).toBeNull()
  // The same link opens once it stands in a message of the user, although `accountsRead` is still
  // set and the link is still quoted from the mail.
  expect(says('open it', message('user', `What is ${link}`))).toMatchObject({ action: 'open', url: link })
})

test('a page that was only read is opened for whoever wants something pressed there', () => {
  const talk = [message('user', 'What does https://eggs.example say?'), message('assistant', 'It sells eggs.')]
  const text = 'Click on Extras and tell me what half a dozen costs'
  // `rest` keeps the whole sentence, because the click is what has to be done after opening. The
  // address comes from the user's earlier question.
  expect(says(text, ...talk)).toMatchObject({ action: 'open', url: 'https://eggs.example', rest: text })
  // The earlier talk is still in the chat, but another question has come between. The click no
  // longer belongs to the eggs.
  expect(says(text, message('user', 'What sells well?'))).toBeNull()
})

test.each([
  ['Can you open it?', true],
  ['open it again', true],
  ['vuelve a abrir la página de antes', true],
  ['öffne die seite von vorhin nochmal', true],
  ["rouvre la page d'avant", true],
  ['Mach es auf', true],
  ['Ouvre-le', true],
  ['Apri il link', true],
  ['打开链接', true],
  ['Is that still open', false],
  ['It is open.', false],
  ['Do not open it', false],
])('behind an address, “%s” opens it: %s', (text, opens) => {
  const result = says(text, message('assistant', 'See https://lakes.example/a.'))
  // “Open” must be an order and not a state: “Is that still open” and “It is open.” contain the
  // word and give null, as does the order that is denied.
  expect(result).toEqual(opens ? expect.objectContaining({ action: 'open', url: 'https://lakes.example/a' }) : null)
})

/** With the mark "-" it is said of something else, or orders nothing. */
test.each(
  `
  stops | Stop!
  stops | 停止
  stops | Stop it!
  stops | That's enough
  - | Pause
  stops | Stop, I found it myself
  stops | Never mind, my sister has bought one.
  stops | Stopp, das brauche ich nicht mehr
  stops | Wait, stop!
  - | Stop, take the blue one instead
  - | Stop, I meant the blue one
  - | Stopp, nimm lieber die blaue
  - | Stop! What does it cost?
  stops | Stop the browser task
  stops | quit the task in the browser
  stops | Can you cancel the task in the browser?
  stops | Stop the browser
  stops | Stop what you're doing in the browser
  stops | Stop the task on lamps.example
  stops | Stopp die Aufgabe im Browser
  stops | Brich die Aufgabe im Browser ab, bitte
  stops | Hör auf mit dem, was du im Browser machst
  stops | Para lo que estás haciendo en el navegador
  stops | Arrête la tâche dans le navigateur
  stops | Ferma quello che stai facendo nel browser
  stops | Cancela a tarefa do navegador
  stops | 取消浏览器中的任务
  - | Where does the bus stop?
  - | Don't stop the browser task
  - | Should I stop the browser task?
  - | How do I stop the browser from opening tabs
  - | I stopped the browser task
  - | Stop the music in the browser
  - | Stop at the first lamp
  - | Stop the timer
  - | Cancel the task “buy milk”
  - | Wie stoppe ich den Browser?`
    .trim()
    .split('\n')
    .map((line) => line.trim().split(' | ') as [string, string]),
)('to the task that is at work in the browser, “%s” is said by “%s”', (what, text) => {
  // First without any task: the same words must not claim to stop something when nothing is at
  // work.
  expect(says(text)?.stops).toBeUndefined()
  const lvTask = { jobId107: 'job107-a-b', status: 'working' } as const
  // The card isn't added to the messages of the chat. So the order has to find the task by
  // `lvActive32`, whatever was said last.
  lvActive32.set(chat.id, { role: 'assistant', content: '', ts: 1, lvTask })
  // Another page is in front.
  openPage('https://news.example/')
  // A correction such as “Stop, take the blue one instead” must come out as “-”: it wants the task
  // to go on differently, and stopping would lose the work. The same holds for a stop that is
  // meant for music, a timer or a to-do.
  expect(says(text)?.stops ? 'stops' : '-').toBe(what)
  endSession(`s-${chat.id}`)
  lvActive32.clear()
})

// Each sentence asks for something that reading one page may not settle, so the site is opened and
// the steps are kept in `rest`. The order needn't say “open”, as “Reserva una mesa en
// form.example” shows, and where two sites are named the first one is the start.
test.each([
  ['Open lamps.example, find the red lamp and tell me its price', 'lamps.example'],
  ['Go to shop.example and find out what the red lamp costs', 'shop.example'],
  ['Find the form on form.example, fill it in with my name Ann and tell me the number', 'form.example'],
  ['Fill in the form on form.example for Ann Lee, ann@lee.example', 'form.example'],
  ['Please book a table on form.example for Ann', 'form.example'],
  ['Öffne profile.example. Stell die Sprache auf Deutsch und speichere das', 'profile.example'],
  ['Download the price list of 2026 from papers.example', 'papers.example'],
  ['Lösche auf notes.example die alte Einkaufsliste', 'notes.example'],
  ['Go to bank.example and tell me my balance', 'bank.example'],
  ['Entra en members.example y dime cuántos puntos tengo', 'members.example'],
  ['Open lamps.example and bulbs.example and tell me where the red lamp is cheaper', 'lamps.example'],
  ['Buche auf form.example einen Tisch für zwei', 'form.example'],
  ['Reserva una mesa en form.example', 'form.example'],
  ['在 form.example 预订一张桌子', 'form.example'],
  ['Can you book a table for two at form.example?', 'form.example'],
  ['Click the blue button on form.example', 'form.example'],
  ['Sign in to club.example and tell me my balance', 'club.example'],
  ['Use my saved login for club.example and check my points', 'club.example'],
  ['Melde dich bei club.example an und sag mir meinen Kontostand', 'club.example'],
  ['Logg dich bei club.example ein und sag mir, wie viele Punkte ich habe', 'club.example'],
  ['Inicia sesión en club.example y dime mi saldo', 'club.example'],
  ['Connecte-toi à club.example et dis-moi mon solde', 'club.example'],
  ['登录club.example，告诉我余额', 'club.example'],
])('%s: several steps on a site', (text, url) => {
  expect(says(text)).toMatchObject({ action: 'open', url, rest: expect.any(String) })
})

// Neither half is enough by itself: “Apply the changes” has the verb without a site, and a
// question about what the file says of jobs.example has the site without handing anything over.
test.each([
  ['Apply at jobs.example with my CV', true],
  ['Lade das auf docs.example hoch', true],
  ['Upload this to docs.example', true],
  ['What does this file say about jobs.example?', false],
  ['Apply the changes', false],
])('%s: the file is for a site: %s', (text, isFor) => {
  expect(isForSite(text)).toBe(isFor)
})

test.each([
  'Book recommendations like those on goodreads.com',
  'Order of the planets, see nasa.gov',
  'Should I buy a lamp on lamps.example?',
  'Write a letter to ann@lee.example and book a table',
  'Buy a lamp',
  'Delete the second paragraph',
  'Download speed of example.com',
  'Open example.com. Thanks!',
  'The form on form.example was hard to fill in',
  'Summarise example.com',
  'example.com 的注册信息是什么',
  'Melde dich, wenn du fertig bist',
  '登录 example.com 时为什么出错',
  'Open example.com, thanks a lot!',
  'Open example.com and wait',
  'Öffne spiegel.de, ich will Nachrichten lesen',
])('%s: nothing is done on a site', (text) => {
  // This holds for null and also for an intent without `rest`. So a site may still be opened or
  // read here, as for “Open example.com. Thanks!”; only a further task on it is ruled out.
  expect(says(text)?.rest).toBeUndefined()
})

test('salt and pepper are looked for together', () => {
  // The first “and” divides the opening from the search, the second belongs to the words. Cutting
  // at each “and” would look for salt alone.
  const order = { does: 'search', words: 'salt and pepper' }
  expect(says('Open shop.example and search for salt and pepper')).toMatchObject({ order })
})

test('“try again” repeats the task that has failed just now, in the words of then', () => {
  const lvTask = {
    jobId107: 'job107-a-b',
    status: 'failed',
    url: 'https://form.example/',
    instruction: 'Book it',
  } as const
  // The target comes from the card and `again` has the stored instruction. The words “Try again”
  // would tell the new task nothing about what to do.
  expect(says('Try again', message('assistant', '', { lvTask }))).toMatchObject({ url: lvTask.url, again: 'Book it' })
  // The failed card is still in the chat, but a greeting has come after it. Only a failure that
  // was the last thing said is repeated.
  expect(says('Try again', message('user', 'Hi'), message('assistant', 'Hello'))).toBeNull()
  // No card says what it was to do.
  expect(says('Try again', message('assistant', '', { lvTask, brought: true }))).toBeNull()
})

test.each([
  ['Make it the 25th instead', true],
  ['Nimm lieber den 25.', true],
  ['ohne Zucker bitte', true],
  ['mejor el día 25', true],
  ['改成25号', true],
  ['What did you put in?', false],
  ['Thanks!', false],
  ['What is a brioche', false],
])('while a task is at work, “%s” is for it: %s', (text, isForTask) => {
  // The card is both the last message and the entry in `lvActive32`, as when the user talks into a
  // task that is running.
  const card = message('assistant', '', { lvTask: { jobId107: 'job107-a-b', status: 'working', host: 'shop.example' } })
  lvActive32.set(chat.id, card)
  expect(says(text, card)).toEqual(isForTask ? expect.objectContaining({ action: 'use', rest: text }) : null)
  lvActive32.delete(chat.id)
  // The card in the history still says `working`. Once the entry is gone, the same words have
  // nothing to correct and give null.
  if (isForTask) expect(says(text)).toBeNull()
})

test.each([
  ['no', true],
  ['nein doch nicht', true],
  ['no, déjalo', true],
  ['no sugar please', false],
])('right after a task was begun, “%s” ends it: %s', (text, ends) => {
  const card = message('assistant', '', { lvTask: { jobId107: 'job107-a-b', status: 'working', host: 'shop.example' } })
  lvActive32.set(chat.id, card)
  // Compared with `true`, so that null and an intent without `stops` both count as not ending it.
  // “no sugar please” begins like a refusal, but changes the order and must leave the task
  // running.
  expect(says(text, card)?.stops === true).toBe(ends)
  // "Shall I set a reminder, too?" – "No"
  expect(says('no', card, message('assistant', 'Shall I set a reminder, too?'))?.stops).toBeUndefined()
  lvActive32.delete(chat.id)
})

test('the profile that is named goes with the page, and is nothing to be done there', () => {
  expect(says('Open shop.example with my work browser profile')).toMatchObject({
    url: 'shop.example',
    profile: 'work',
  })
  // Nothing of the profile may be left over as a task. Otherwise the browser would be sent to look
  // for a “work browser profile” in the shop.
  expect(says('Open shop.example with my work browser profile')?.rest).toBeFalsy()
  const reads = 'Open shop.example with my work browser profile and tell me what is new'
  // The profile stands in the middle of the sentence and is taken out there; only what follows it
  // is left to be done.
  expect(says(reads)).toMatchObject({
    action: 'open',
    profile: 'work',
    rest: 'tell me what is new',
  })
})

/** With the mark "-" nothing is asked of a site: it is the matter itself, or something is to be done. */
test.each(
  `
  museum.example | Quanto costa l'ingresso a museum.example?
  museum.example | How much is the entry at museum.example?
  museum.example | Ciao! Sai quanto costa l'ingresso a museum.example per due adulti?
  museum.example | Scusa, mi puoi dire quanto costa entrare su museum.example? Grazie!
  zettelbox.example | was steht auf dem gartenplan-zettel auf zettelbox.example
  zettelbox.example | what does the garden note on zettelbox.example say?
  listas.example | qué hay en mi lista de la compra en listas.example
  verein.example | wann ist das nächste Training laut verein.example?
  - | Note the price of the lamp on lamps.example
  - | Can you put what's on lamps.example on my list?
  - | show me lamps.example
  kinoeck.example | Was läuft neu? kinoeck.example
  kinoeck.example | kinoeck.example, wann fängt der neue Film an?
  seminarhaus.example | Wann fängt mein Töpferkurs an? seminarhaus.example
  cine.example | ¿Qué ponen hoy? cine.example
  cine.example | cine.example : à quelle heure commence le film ?
  cine.example | Quoi de neuf ? cine.example
  cine.example | Cosa danno stasera? cine.example
  cine.example | O que passa hoje? cine.example
  cine.example | 今天放什么电影？cine.example
  ecole.example | Qu’est-ce qu’il y a à manger jeudi ? ecole.example
  moulinet.example | À quelle heure ouvrent les portes au moulinet.example ?
  marche.example | Le marché a lieu où ? « marche.example » Merci d’avance !
  camping.example | Can I bring my dog? It's camping.example, thanks!
  ginasio.example | Há aulas ao domingo? Está em ginasio.example
  museo.example | Sul museo.example quali sale sono chiuse
  stadtbad.example | bis wann kann man bei stadtbad.example rein
  basen.example | Czy w niedzielę jest otwarte? basen.example, dzięki
  klinik.example | Randevu almam gerekiyor mu? klinik.example
  - | I work at cafe.example. How do I carry three plates?
  - | J’étais chez terre.example. Comment nettoyer un vase ?
  - | I bought a bike on bikes.example, how do I fix a flat tyre?
  - | Marie travaille au theatre.example, que lui offrir ?
  - | Trabajo en academia.example. ¿Cómo pido un aumento?
  - | What do you think of this name for my shop? lampwelt.example
  - | Can you make me a logo? lampwelt.example
  - | Is that a scam? lampwelt.example
  - | I sell lamps at lampwelt.example. How do I write an invoice?
  - | I was at museum.example yesterday. What else can I do today?
  museum.example | ¿A qué hora abre museum.example?
  museum.example | was kostet der Eintritt im museum.example?
  museum.example | When does museum.example open on Sundays?
  museum.example | Check museum.example for the entry price
  - | What is socket.io?
  - | Is it safe to pay at shoes.example?
  - | Can you open museum.example?
  - | How much did I spend at shop.example last month?
  - | Translate into Italian: How much is the entry at museum.example?
  - | Remind me to check the price at museum.example tomorrow
  - | Check the price at museum.example every morning
  - | Is museum.example down?
  - | Meeting with Ann at lake.example on Friday at 8
  museum.example | Opening hours museum.example
  - | rate the lamp i bought on lamps.example with 4 stars
  - | Write a mail to info@museum.example and ask what the entry costs
  - | How do I write a function in asp.net?
  - | Miért ilyen lassú a museum.example?
  - | What would the domain museum.example cost?
  - | Was kostet die Domain museum.example im Jahr?
  - | How much is lakes.example?
  - | How much does lakes.example cost a year?
  - | Was kostet lakes.example im Jahr?
  - | How much would it cost to register lakes.example?
  club.example | How much does it cost to register at club.example?
  - | ¿Cuánto cuesta lakes.example?
  museum.example | How much is it at museum.example?
  museum.example | Was kostet es bei museum.example?
  domain.example | How much is the room at domain.example?
  museum.example | What are museum.example's opening hours?`
    .trim()
    .split('\n')
    .map((line) => line.trim().split(' | ') as [string, string]),
)('the site %s is asked in “%s”', (site, text) => {
  // Any empty result is turned into the mark “-”. The hard pairs differ by a word: “How much is
  // lakes.example?” asks the price of the name itself, “How much is it at museum.example?” asks
  // the museum. A site where somebody works, has bought something or was yesterday is only the
  // background of another question. Possessives are cut off, so “museum.example's” gives
  // `museum.example`.
  expect(siteAsked(text) || '-').toBe(site)
  // A French phone puts a narrow blank there.
  expect(siteAsked(text.replace(/ ?(?=[?!:;»](?:\s|$))/g, '\u202f')) || '-').toBe(site)
})

test.each([
  [true, 'Log in at club.example and tell me my points'],
  [true, 'Öffne club.example, logg mich ein und sag mir meine Punkte'],
  [true, 'OK, order it'],
  [true, 'Bestell sie bitte'],
  [false, 'Check out the menu at trattoria.example and tell me the prices'],
  [false, 'Compare shop.example and store.example and order them by price'],
  [false, 'Log in page of bank.example: which phone number is there?'],
  [false, 'How do I buy it at shop.example?'],
  [false, 'Press it'],
])('words alone say that only the user can do it: %s for “%s”', (is, text) => {
  // No chat is passed, so nothing but the sentence can decide. “order it” is true while “order
  // them by price” only sorts, and “Log in page” is a thing rather than a sign-in.
  expect(isForUser(text)).toBe(is)
})
