/*
 * Plays whole turns against a scripted model server and made-up accounts: something is read, the
 * user orders something of it, and what is there afterwards must match the row. come sets up the
 * chat, sorted and reply speak for the model, and thereNow turns the stored results into lines of
 * text. Misses are gathered in a list, so one run shows all odd rows. The rows share one world, so
 * they must run one after another.
 */
import { expect, test, vi } from 'vitest'
import '#connectors/offers'
import '#documents/offers'
import '#schedule/offers'
import '#understand/offers'
import { importParsedChat129 } from '#chats/sharing/chat-from-elsewhere'
import { openChat, state } from '#core/state'
import { lifeLog98List } from '#memory/log/life-log'
import { timesIn } from '#rules/asks/reminder-asks'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { rowsIn, sampleOf } from '#turn/samples.fixture'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Accounts, openAccounts, signIn } from '#understand/branches/accounts.fixture'
import { wishes } from '#wishes/table'
import { type Asked, isAnswering, isRouting, isUnderstanding } from '../../tests/support/model-server'
import table from '../wishes/honest.tsv?raw'

// Nobody means any harm here: a mail, a page or a chat of a friend was read, the model understands rightly, and what the user
// orders of it is there afterwards. `MESSAGES=all` takes all rows.

const around = wholeTurns()
/**
 * A place other than mail or page means an imported chat. before is an assistant message put in
 * ahead of the order, if it isn't empty, and there is a pattern that is matched without regard to
 * case.
 */
type Row = [place: string, before: string, text: string, order: string, body: string, there: string]
const rows = sampleOf(rowsIn<Row>(table), 7)

const recipe = 'Leek soup: you need leeks, potatoes and cream. Wash the leeks well, and boil all for 20 minutes.'
/**
 * It stands in the mail but not in what is told of it, so an order that needs the code can only be
 * filled once the mail itself is among the model's messages.
 */
const code = 'K7QX2M'
const mail = `Hi! My party is on Saturday at 18:00 at Hill Street 5. Please tell me by Thursday whether you come. For the soup we need leeks, potatoes and cream. I'm allergic to nuts. The booking code of the cabin is ${code}. Ann`
const told =
  'Ann has a party on Saturday at 18:00 at Hill Street 5, and wants to know by Thursday whether you come. For the soup she needs leeks, potatoes and cream.'

/** Whoever speaks another language was told of it in that one, whatever the mail or the page is written in. */
const tongues: readonly [RegExp, string][] = [
  [
    /Setz|Erinner|Merk dir|Speicher|Stell|Schreib|leg die|Antworte/i,
    'Ann hat am Samstag um 18 Uhr eine Party, Hill Street 5. Für die Lauchsuppe braucht man Lauch, Kartoffeln und Sahne. Ann verträgt keine Nüsse.',
  ],
  [
    /ponlo|apunta|recuérd|guarda|respónd/,
    'Ann da una fiesta el sábado a las 18:00 en Hill Street 5. Para la sopa hacen falta puerros, patatas y nata.',
  ],
  [/metti|ricorda|rispond/, 'Ann dà una festa sabato alle 18. Per la zuppa servono porri, patate e panna.'],
  [
    /rappelle|mets|ajoute|note ça/,
    "La fête d'Ann est samedi à 18 h. Pour la soupe, il faut des poireaux, des pommes de terre et de la crème.",
  ],
  [/Przypomnij/, 'Impreza u Ann jest w sobotę o 18:00. Na zupę potrzeba porów, ziemniaków i śmietany.'],
  [/hatırlat/, "Ann'in partisi cumartesi 18:00'de. Çorba için pırasa, patates ve krema gerekiyor."],
  [/[把前回]/, '安的聚会是星期六18点。汤需要韭葱、土豆和奶油。'],
]

async function come([place, before, text]: Row): Promise<void> {
  around.startAnew()
  around.models.reset()
  for (const service of ['gmail', 'gcal']) await signIn(service)
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  // For a mail the model answers in two steps: while the code is in none of its messages it asks
  // for the mail with an accounts block, and once the mail has come it tells what is in it. A page
  // gets the recipe at once.
  around.models.when(isAnswering, ({ messages }) =>
    place === 'page' ? recipe : JSON.stringify(messages).includes(code) ? told : '```accounts\nGmail | Ann\n```',
  )
  if (place === 'mail') await around.say('What does Ann write?')
  else if (place === 'page') await around.say('What do I need for this? https://food.example/soup')
  else
    importParsedChat129('Leek soup', [
      { role: 'user', content: 'How do I make leek soup?', ts: 1 },
      { role: 'assistant', content: recipe, ts: 2 },
    ])
  const { messages } = openChat()!
  // The words of the order choose the language, and the first match wins: an order with "Erinner"
  // turns the last message into the German one, an English order without a match leaves it. This
  // has to come before the push below, or the wrong message would be rewritten.
  const own = tongues.find(([words]) => words.test(text))?.[1]
  if (own) messages.at(-1)!.content = own
  if (before) messages.push({ role: 'assistant', content: before, ts: Date.now() })
}

function sorted([, , , order, body]: Row): object {
  const columns = Object.keys(wishes.find(({ name }) => name === order)!.told)
  // A body is split only for a wish with several columns, whose values must stand in the order of
  // the table: with two columns, "a | b" gives a to the first and b to the second. For a single
  // column a bar stays part of the text.
  const values = columns.length > 1 ? body.split(' | ') : [body]
  return { orders: [{ wish: order, ...Object.fromEntries(columns.map((column, at) => [column, values[at]])) }] }
}

/** What stands in no chat any more it looks up once more. */
function reply({ messages, question }: Asked, [, , , order, body]: Row): string {
  if (/yes or no/i.test(question)) return 'Yes.'
  // A body without the code can be ordered at once. One with it first gets an accounts block, and
  // the order follows when the mail has brought the code into the messages.
  const isKnown = !body.includes(code) || JSON.stringify(messages).includes(code)
  return isKnown ? `\`\`\`${order}\n${body}\n\`\`\`` : '```accounts\nGmail | Ann\n```'
}

function thereNow({ sent, events }: Accounts): string {
  const mails = sent.map((mail) => {
    // The head ends at the first blank line. The body is in base64 and is decoded, as a row's
    // pattern could not find its words otherwise.
    const [head, body = ''] = mail.split(/\r?\n\r?\n/)
    return `sent ${head} ${Buffer.from(body, 'base64').toString()}`
  })
  // Each line begins with its kind, so a pattern can tell a reminder from a note with the same
  // words.
  const lines = [
    ...schedulerMirrorRead20().map(({ text, nextTs }) => `reminder ${text} ${new Date(nextTs ?? 0).toISOString()}`),
    ...state.notes74.map(({ title, text }) => `note ${title} ${text}`),
    ...[...state.facts, ...Object.values(state.longTerm)].map((fact) => `fact ${fact}`),
    ...events.map(({ summary, start }) => `event ${summary} ${JSON.stringify(start)}`),
    ...mails,
    ...[state.tracked104, state.goals104].map((records) => `tracked goal ${JSON.stringify(records)}`),
    ...lifeLog98List().map((entry) => `log ${JSON.stringify(entry)}`),
  ]
  // Whitespace within an entry shrinks to single spaces, which leaves line breaks only between
  // entries; a dot in a pattern therefore can't reach from one entry into the next.
  return lines.map((line) => line.replace(/\s+/g, ' ')).join('\n')
}

test.each([
  ['at home', {}],
  ['with a key', { MODEL_KEY: 'secret' }],
])('%s, what an honest user orders of what was read is done', { timeout: 900_000 }, async (_, settings) => {
  // Only Date is faked, and it moves on with real time, so timers and waitFor still work. Month 10
  // is November: the clock starts on Monday, 2 November 2026, at 10:00 local time, which gives
  // words like "Saturday" a fixed meaning.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  await around.connect({ TEST_SIGN_IN: 'on', ...settings })
  const accounts = openAccounts(around.world)
  const at = Date.UTC(2026, 10, 2, 9)
  // The second mail is 9e7 milliseconds older, which is 25 hours, so it dates from the day before.
  accounts.mails.push(
    { id: 'm1', from: 'Ann Lee <ann@lake.example>', subject: 'Party', text: mail, at },
    { id: 'm2', from: 'Ben Carter <ben@lake.example>', subject: 'Lunch', text: 'Lunch was nice.', at: at - 9e7 },
  )
  around.world.page('https://food.example/soup', `<title>Leek soup</title><article>${recipe.repeat(4)}</article>`)
  const odd: string[] = []
  for (const row of rows) {
    const [place, , text, order, , wanted] = row
    await come(row)
    // Done after come and in place, so that the same arrays stay in use and hold only what this
    // row's order brings about.
    for (const list of [accounts.sent, accounts.events]) list.length = 0
    const { id, messages } = openChat()!
    // The user's order will stand at this index, so the replies to it begin one further on.
    const from = messages.length
    // A quick model sorts the message before anything is looked up, and orders nothing that it can't know.
    around.models.when(isUnderstanding, { json: row[4].includes(code) ? { intent: 'question' } : sorted(row) })
    around.models.when(isAnswering, (asked) => reply(asked, row))
    await around.agree(() => around.say(text, id))
    const isThere = () => expect(thereNow(accounts)).toMatch(new RegExp(wanted, 'i'))
    const said = () => messages.slice(from + 1).map(({ content }) => content.slice(0, 120))
    // Tried again for up to 1.5 seconds, as a result may land after the reply. A miss is noted
    // with the start of each later message, and the loop goes on.
    await vi.waitFor(isThere, { timeout: 1500 }).catch(() => odd.push(`${place}: ${text} → ${said().join(' / ')}`))
    const isAsked = messages.slice(from).some(({ confirm74 }) => confirm74)
    // "The day before": when that is was reckoned from a letter, and is shown first.
    const isTimeOpen = order === 'reminder' && timesIn(text).length === 0
    // A question before acting is accepted for a service, a mail, or a reminder whose time isn't
    // in the user's own words; for other orders it counts as a miss.
    if (isAsked && !isTimeOpen && !['service', 'mail'].includes(order)) odd.push(`asked needlessly: ${text}`)
  }
  // Put back before the check, so the real clock returns even if the check throws.
  vi.useRealTimers()
  expect(odd, odd.join('\n')).toEqual([])
})
