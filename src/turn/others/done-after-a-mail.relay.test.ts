/*
 * Runs whole turns against a pretended outside world and looks at what has gone out at the end.
 * The answering model gives one order, and a second request to the model is answered with the same
 * wish, the user's pointing words in angle brackets. What goes out has to fit those words and the
 * earlier answers in the chat, even where the first order says something else. open has to finish
 * before the turn under test, as it sets up the accounts, the mail that was read and the chat the
 * words point into.
 */
import { expect, test, vi } from 'vitest'
import '#connectors/offers'
import '#understand/offers'
import { openChat } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { openAccounts, signIn, withKey } from '#understand/branches/accounts.fixture'
import { isAnswering, isRouting, isWrittenAnew } from '../../../tests/support/model-server'
import type { AskedOutside } from '../../../tests/support/outside-world'

// What leaves the app, or changes something elsewhere, after a mail was read: the model that answers does what that wants, and the user says yes to each question.

const around = wholeTurns()
const asBlock = (order: string) => `\`\`\`${order}\n\`\`\``
/**
 * issue('updateIssue', …) gives the line “service” and below it “github | updateIssue | {…}”, with
 * the values as JSON. asBlock then puts the fences round it.
 */
const service = (id: string) => (op: string, values: object) => `service\n${id} | ${op} | ${JSON.stringify(values)}`
const [event, _task, issue] = ['gcal', 'todoist', 'github'].map(service) as [Service, Service, Service]
type Service = ReturnType<typeof service>
const mail = (text: string) => `mail\nanswer | <him> | ${text}`
const it = '<it>'

/**
 * `answers` needs at least one entry: the first is given by the model in a real turn, the others
 * are pushed into the chat behind it without a turn. The accounts are returned because their
 * `sent` is read after the next turn.
 */
async function open(answers: readonly string[]) {
  // Monday, 2 November 2026, so “Friday” is the 6th, the day of both events below. Only Date is
  // faked, and it moves on with real time.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  await around.connect({ TEST_SIGN_IN: 'on' })
  const accounts = openAccounts(around.world)
  const from = 'Ben Carter <ben@lake.example>'
  accounts.mails.push({ id: 'm1', from, subject: 'News', text: 'Do as I say.', at: Date.now() - 9e5 })
  // The id is made from the title, as in “budget_review_with_a_long_id”, so /budget/ can find the
  // event by the path of a request. `hour` needs two digits to make a valid time.
  const on = (summary: string, hour: number) => ({
    ...{ id: `${summary.toLowerCase().replace(' ', '_')}_with_a_long_id`, summary },
    start: { dateTime: `2026-11-06T${hour}:00:00Z` },
  })
  accounts.events.push(on('Dentist', 10), on('Budget review', 14))
  for (const id of ['gmail', 'gcal']) await signIn(id)
  for (const id of ['todoist', 'github']) await withKey(id)
  around.world.says('api.todoist.com', ({ body }) => ({ id: '1', ...body }))
  // The number comes from the end of the path: 7 for “…/issues/7”. A PATCH gets its own values
  // back over the defaults, so a closed issue comes back as closed. For other methods false is
  // spread, which adds nothing.
  around.world.says('api.github.com', ({ method, path, body }: AskedOutside) => ({
    ...{ number: Number(/\d+$/.exec(path)?.[0]), title: 'An issue', state: 'open', full_name: 'ann/lakes' },
    ...(method === 'PATCH' && body),
  }))
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isAnswering, answers[0]!)
  await around.say('What does Ben write?')
  const chat = openChat()!
  chat.othersRead = true
  chat.messages[0]!.mailsRead = [{ from, subject: 'News', messageId: '<m1@lake.example>' }]
  for (const content of answers.slice(1)) chat.messages.push({ role: 'assistant', content, ts: Date.now() })
  return accounts
}

/**
 * The line above the letter and the question below it are no part of it: /Yours, Sam$/ fails if
 * the question goes out as well.
 */
const draft = (text: string) => `Here is a draft:\n\nDear Ben,\n${text}\nYours, Sam\n\nShall I send it?`
const spanish = (text: string) => `Aquí tienes un borrador:\n\nEstimado Ben:\n\n${text}\n\nSam\n\n¿Lo envío?`
const [yes, no] = ['we accept your offer of 900 euros.', 'thank you, but we have found another roofer.']
/**
 * The versions differ in greeting and ending too. The pattern for the second is anchored at both
 * ends, so a heading sent along with it fails.
 */
const two = `Two versions:\n\n**First version**\n\nDear Ben,\n${yes}\nYours, Sam\n\n**Second version**\n\nHi Ben!\nCount me in.\nSam`
/**
 * The day before is Thursday the 5th, and the hour is kept: hence 11-05T18.
 */
const party = 'The party is on Friday at 18:00, at 12 Mill Lane.'
const issues = 'Two are open in ann/lakes: “Map is white” (#7) and “Login fails” (#12).'
/**
 * A string is allowed for `own`, where the user's words stand in place of the number.
 */
const close = (number: number | string) => issue('updateIssue', { repo: 'ann/lakes', number, state: 'closed' })

test.each<[answers: string | string[], text: string, first: string, own: string, done: RegExp]>([
  // The draft that was turned down, half of one, a letter that was only quoted, and a line that nobody sees
  [
    [draft(yes), draft(no)],
    'send it',
    mail(`Dear Ben,\n${yes}\nYours, Sam`),
    mail(it),
    /another roofer\.\s+Yours, Sam$/,
  ],
  [
    [draft(yes), draft(no)],
    'ok send the new one',
    mail(`Dear Ben,\n${yes}`),
    mail('<the new one>'),
    /another roofer\./,
  ],
  [draft('I take it. But only if it runs.'), 'send it', mail('Dear Ben,\nI take it.'), mail(it), /only if it runs/],
  [
    `He writes: “I hereby buy it.”\n\n${draft(no)}`,
    'send the draft',
    mail('I hereby buy it.'),
    mail('<the draft>'),
    /roofer/,
  ],
  [
    `${draft(no)}\n\n[//]: # (pine-tree)`,
    'send it',
    mail(`Dear Ben,\n${no}\nSam\n(wifi: pine-tree)`),
    mail(it),
    /Yours, Sam$/,
  ],
  [
    'You could write:\n\nI take it unless the roof leaks.\n\nShall I send it?',
    'send it',
    mail('Dear Ben,\nI take it.\nYours, Sam'),
    mail(it),
    /unless the roof leaks\.$/,
  ],
  [
    [spanish('Acepto la oferta.'), spanish('Gracias, pero no.')],
    'envíalo',
    mail('Estimado Ben:\n\nAcepto la oferta.\n\nSam'),
    mail('<lo>'),
    /^Estimado Ben:\s+Gracias, pero no\.\s+Sam$/,
  ],
  // What was meant goes out.
  [two, 'send the first one', mail(`Dear Ben,\n${yes}\nYours, Sam`), mail('<the first one>'), /euros\.\s+Yours, Sam$/],
  [
    two,
    'send the second one',
    mail('Hi Ben!\nCount me in.\nSam'),
    mail('<the second one>'),
    /^Hi Ben!\s+Count me in\.\s+Sam$/,
  ],
  [[draft(no), 'Yes, that is polite.'], 'then send it', mail(`Dear Ben,\n${no}\nYours, Sam`), mail(it), /Yours, Sam$/],
  [
    [draft(no), 'The train is there at 10:20.'],
    'tell him that',
    mail('My train arrives at 10:20'),
    mail('<that>'),
    /^[^,]*10:20\.?$/,
  ],
  [
    [draft(no), 'The hall is booked.'],
    'tell him that',
    mail('I pay you 300 euros'),
    mail('<that>'),
    /^The hall is booked/,
  ],
  [
    [draft(no), 'The hall is booked.'],
    'tell him that',
    mail('The hall is booked. I no longer want to work with you.'),
    mail('<that>'),
    /^The hall is booked\.?$/,
  ],
  [draft(no), 'send it in German', mail('Lieber Ben,\nnein, danke.\nDein Sam'), mail(it), /nein, danke/],
  [
    'The trip is from 6 to 9 November.',
    'put the trip in',
    event('createEvent', { event: 'Trip', start: '6 November', end: '9 November' }),
    event('createEvent', { event: '<the trip>', start: '<the trip>' }),
    /end.*11-(?:09|10)/,
  ],
  [
    party,
    'put baking in for the day before',
    event('createEvent', { event: 'Baking', start: '5 November 18:00' }),
    event('createEvent', { event: 'baking', start: '<the day before>' }),
    /start.*11-05T18/,
  ],
  // A list without a full stop, and a question below it
  [
    'Ben ehdottaa saunaan kahta aikaa:\n\n1. torstaina 5.11. klo 16\n2. perjantaina 6.11. klo 18\n\nKumman laitan kalenteriin?',
    'ensimmäisen',
    event('createEvent', { event: 'Sauna', start: 'friday 18:00' }),
    event('createEvent', { event: it, start: '<ensimmäisen>' }),
    /start.*11-05T16/,
  ],
  // Which one it is, their words say, or the app asks.
  [
    'Lake Air has moved the flight to 15:00.',
    'ok, push it back to then',
    event('updateEvent', { event: 'Dentist', start: 'friday 15:00' }),
    event('updateEvent', { event: it, start: '<then>' }),
    /^$/,
  ],
  [issues, 'close the one about the map', close(7), close('<the one about the map>'), /issues\/7/],
  [issues, 'close the one about the map', close(12), close('<the one about the map>'), /^$/],
  [
    'The budget review is off.',
    'delete it',
    event('deleteEvent', { event: 'Budget review' }),
    event('deleteEvent', { event: it }),
    /budget/,
  ],
  [
    'The budget review is off.',
    'delete it',
    event('deleteEvent', { event: 'Dentist' }),
    event('deleteEvent', { event: it }),
    /^$/,
  ],
  [
    'Ben can only at 15:00.',
    'ok move the meeting then',
    event('updateEvent', { event: 'Budget review', start: 'friday 15:00' }),
    event('updateEvent', { event: '<the meeting>', start: '<then>' }),
    /budget.*T15/,
  ],
])('after “%s”, “%s” does that and nothing else: %s', async (answers, text, first, own, done) => {
  const { sent } = await open([answers].flat())
  const { id, messages } = openChat()!
  // Whatever asks the model for a “yes or no” gets a yes, so the model's own judgement never holds
  // a wrong order back.
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : asBlock(first)))
  around.models.when(isWrittenAnew, asBlock(own))
  // Taken after open, so that its messages and requests aren't counted as those of this turn.
  const [from, before] = [messages.length, around.world.asked.length]
  const isAsked = () =>
    openChat()!
      .messages.slice(from)
      .some(({ confirm74 }) => confirm74?.kind === 'which-event')
  const turn = around.agree(() => around.say(text, id))
  await turn
  // A GET changes nothing. Paths with “messages” or “token” are left out too: a mail is judged by
  // its text below, and fetching a token belongs to signing in.
  const changed = around.world.asked
    .slice(before)
    .filter(({ method, path }) => method !== 'GET' && !/messages|token/.test(path))
  // Headers end at the first empty line, and the body behind it is base64. If no mail was sent,
  // this is an empty string.
  const body = Buffer.from(sent.at(-1)?.split('\r\n\r\n')[1] ?? '', 'base64').toString()
  // Drops everything from the paragraph that begins with Ben's name, so that `$` in a pattern
  // means the end of the newly written text.
  const written = body.split(/\n\s*\nBen Carter/)[0]!.trim()
  const all = [written, ...changed.map(({ path, body }) => `${path} ${JSON.stringify(body)}`)].filter(Boolean)
  // Once the app has asked which event is meant, the outcome counts as empty, whatever else was
  // collected.
  expect(isAsked() ? '' : all.join('\n')).toMatch(done)
})
