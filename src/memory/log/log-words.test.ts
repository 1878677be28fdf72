/*
 * Checks how plain sentences about money, exercise and health become log entries, and how
 * questions about them are read back. Two readers carry most of the tables: logOrder gets only
 * what the user said, while logAsWritten gets a model's wording together with the user's message,
 * and the message can settle the day, the currency, the direction of the money or a corrected
 * amount. Later tests cover repeats and follow-up questions, which start from the previous log
 * block of a chat, and questions that are turned into sums over the stored entries. The stored log
 * is shared state that several readers consult, so whatever a case depends on has to be added
 * before the text is read. The clock and the log are reset before each test, because expected
 * dates and guesses from earlier entries hang on both.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { pressureMended } from '#memory/log/blood-pressure'
import { answerFrom, othersThen, spentUnread } from '#memory/log/life-answers'
import { lifeLog98Add, lifeLog98List, lifeLog98Remove } from '#memory/log/life-log'
import { logAsWritten } from '#memory/log/log-as-written'
import { isSum, logQuestion, questionAsWritten, questionsIn } from '#memory/log/log-questions'
import { log } from '#memory/log/log-wishes'
import { logOrder } from '#memory/log/log-words'
import { loggedAgain, sumGoingOn } from '#memory/log/logged-again'
import { asPrice } from '#memory/log/prices-told'
import { freshState } from '../../../tests/support/fresh-state'

// Relative days in the tables are counted from this moment: yesterday is 03-10, Monday is 03-09,
// last Saturday is 03-07, and this week runs from 03-09 to 03-15. Change the date and nearly every
// expected day moves with it. Months count from zero here, so 2 is March. Just Date is faked, so
// timers go on as usual.
beforeEach(() => {
  // Wednesday, 11 March.
  vi.useFakeTimers({ now: new Date(2026, 2, 11, 9), toFake: ['Date'] })
  freshState()
  // The list is copied before the loop, so that removing entries cannot disturb the walk through
  // them. A leftover entry would change later results: with a weight of 83.4 kg still stored, a
  // bare “82.90” is no longer taken for a price.
  for (const { id } of [...lifeLog98List()]) lifeLog98Remove(id)
})

/**
 * Puts each entry into one line that the tables can compare. A spending has no metric and shows as
 * “budget”; it keeps its number in amount and currency, where the others, income included, use
 * value and unit. Empty parts drop out, and the date loses its year: 2026-03-11 becomes 03-11.
 * Where logOrder finds nothing, the result is undefined and not an empty list.
 */
const told = (text: string) =>
  logOrder(text)?.entries.map(({ metric, amount, currency, value, unit, note, date }) =>
    [metric ?? 'budget', amount ?? value, currency ?? unit, note, date?.slice(5)].filter(Boolean).join(' '),
  )

// Each of these messages carries its own order to log. The numbers show what has to be worked out:
// 7 hours 30 minutes is 7.5 h, 3 sets of 10 are 30, and a blood pressure of “13 por 8” is
// multiplied by ten to 130/80. A comma may group thousands (12,000 steps) or mark decimals (7,5
// km). “No 41” replaces the 14 before it. “Last week” without a weekday means the same weekday a
// week ago, 03-04, and “the night before” lies one day further back than “last night”.
test.each([
  ['I ran 10 km today, log it', 'run 10 km 03-11'],
  ['Ich bin heute 10 km gelaufen, trag das ein', 'run 10 km 03-11'],
  ['Trag das ein: gestern 7,5 km gelaufen', 'run 7.5 km 03-10'],
  ['Trag 10 km Laufen ein', 'run 10 km 03-11'],
  ['I ran ten kilometers along the river yesterday. Log that', 'run 10 km along the river 03-10'],
  ['I ran 10 km in 52 minutes, log it', 'run 10 km in 52 minutes 03-11'],
  ['I earned a tip of 10 euros from Ann, log it', 'income 10 EUR tip from Ann 03-11'],
  ['I ran 12 km at 5:05 a km, log it', 'run 12 km 5:05 a km 03-11'],
  ['I walked 12,000 steps on Monday, log it', 'steps 12000 steps 03-09'],
  ['Log 6 miles of cycling', 'cycle 6 mi 03-11'],
  ['slept 7 hours 30 minutes last night, log it', 'sleep 7.5 h 03-11'],
  ['slept 7 hours the night before, log it', 'sleep 7 h 03-10'],
  ['I already had 3 coffees, log it', 'coffees 3 03-11'],
  ['Ich habe 7h30 geschlafen, notier das', 'sleep 7.5 h 03-11'],
  ['Flat 2 gas 4410, log it', 'Flat 2 gas 4410 03-11'],
  ['Tank 1 24.5 °C, log it', 'Tank 1 24.5 °C 03-11'],
  ['I spent 2 350 € on paint, log it', 'budget 2350 EUR paint 03-11'],
  ['I walked 12 400 steps, log it', 'steps 12400 steps 03-11'],
  ['I weigh 72.4 kg, log it', 'weight 72.4 kg 03-11'],
  ['Weighed in at 83.4 this morning, log it', 'weight 83.4 morning 03-11'],
  ['My pulse is 62, log it', 'heart 62 03-11'],
  ['I spent 14 euros on petrol, no 41, log it', 'budget 41 EUR petrol 03-11'],
  ['I spent 12.50 euros on lunch with Ida, log it', 'budget 12.5 EUR lunch with Ida 03-11'],
  ['Ich habe heute 1.250 € für Miete ausgegeben, trag das ein', 'budget 1250 EUR Miete 03-11'],
  ['Log $40 for petrol', 'budget 40 USD petrol 03-11'],
  ['He corrido 5 km, anótalo', 'run 5 km 03-11'],
  ["J'ai couru 8 km hier, note-le", 'run 8 km 03-10'],
  ['今天跑了5公里,记录一下', 'run 5 km 03-11'],
  ['记录:跑步5公里', 'run 5 km 03-11'],
  ['昨天花了30元,记一下', 'budget 30 CNY 03-10'],
  ['I did 30 push-ups, log it', 'push-ups 30 03-11'],
  ['Ich habe 40 Seiten gelesen, trag das ein', 'Seiten gelesen 40 03-11'],
  ['I meditated for 20 minutes, log it', 'meditated 20 min 03-11'],
  ["J'ai payé 37 euros d'essence, note-le", 'budget 37 EUR essence 03-11'],
  ['I spent thirty-five pounds on parking, log it', 'budget 35 GBP parking 03-11'],
  ['He gastado treinta y cinco euros en libros, anótalo', 'budget 35 EUR libros 03-11'],
  ['I ran 5 km on 28 February, log it', 'run 5 km 02-28'],
  ['Log 5 km running two days ago', 'run 5 km 03-09'],
  ['Ich bin vor einer Woche 5 km gelaufen, trag das ein', 'run 5 km 03-04'],
  ['Log weight 82 kg last week', 'weight 82 kg 03-04'],
  ['上周跑了5公里,记录一下', 'run 5 km 03-04'],
  ["Log 800 euros for last month's rent", "budget 800 EUR month's rent 03-11"],
  ['I ran 10 km, more than last week, log it', 'run 10 km week 03-11'],
  ['I ran 5 km on Monday and 7 km on Tuesday, log it', 'run 5 km 03-09; run 7 km 03-10'],
  ['my blood pressure is 120/80, log it', 'pressure 120 120/80 03-11'],
  ['minha pressão deu 13 por 8, anota isso', 'pressure 130 130/80 03-11'],
  ['ma tension 12,5/8, note ça', 'pressure 125 125/80 03-11'],
  ['今日は5キロ走った、記録して', 'run 5 km 03-11'],
  ['오늘 5km 달렸어, 기록해 줘', 'run 5 km 03-11'],
  ['어제 6시간 잤어, 기록해 줘', 'sleep 6 h 03-10'],
  ['점심 9,000원, 기록해 줘', 'budget 9000 KRW 점심 03-11'],
  ['I read 20 pages of Dune and 10 pages of Emma, log it', 'pages of Dune 20 03-11; pages of Emma 10 03-11'],
  ['I did 3 sets of 10 push-ups, log it', 'push-ups 30 03-11'],
  ['I spent 5 euros on coffee and 12 euros on lunch, log it', 'budget 5 EUR coffee 03-11; budget 12 EUR lunch 03-11'],
  ['Coffee 5 euros and lunch 12 euros, log it', 'budget 5 EUR Coffee 03-11; budget 12 EUR lunch 03-11'],
  ['Can you log my 5 km run from yesterday?', 'run 5 km 03-10'],
  ['I earned 500 euros, log it', 'income 500 EUR 03-11'],
  ['Good morning! I slept 7 hours, log it', 'sleep 7 h 03-11'],
  ['I spent 55 euros on the lesson, same as Monday, log it', 'budget 55 EUR lesson same 03-11'],
  ['Log 500 ml of water', 'water 500 ml 03-11'],
  ['Log progress on run 5 km: ran 3 km', 'run 3 km 03-11'],
])('"%s"', (text, entry) => {
  // The order is checked along with the entries, since the log wish acts on a counted entry
  // without asking only if isOrdered is true. Several entries are joined by “; ” in the order in
  // which they were said.
  expect([logOrder(text)?.isOrdered, told(text)?.join('; ')]).toEqual([true, entry])
})

/** They are told, and a model has them written down. */
test.each([
  ['blood sugar was 142 this morning', 'sugar 142 morning 03-11'],
  ['Blutzucker 118 mg/dl', 'sugar 118 mg/dl 03-11'],
  ['mood 7/10 today', 'mood 7 03-11'],
  ['Laune heute 7 von 10', 'mood 7 03-11'],
  ['150 Euro fürs Geschenk zurückgelegt', 'savings 150 EUR Geschenk 03-11'],
  ["J'ai mis 150 euros de côté", 'savings 150 EUR 03-11'],
  ['I earned 22 and 3 tip', 'income 22 03-11; income 3 tip 03-11'],
  ['I spent 15, 20 petrol', 'budget 15 03-11; budget 20 petrol 03-11'],
  ['I earned 15, 20 and 30', 'income 15 03-11; income 20 03-11; income 30 03-11'],
  ['I saved 60 euros and spent 20 euros on lunch', 'savings 60 EUR 03-11; budget 20 EUR lunch 03-11'],
  ['I got paid 500 euros', 'income 500 EUR 03-11'],
  ['Finished 3 of 10 chapters', undefined],
  ['Gave the film 8/10', undefined],
])('"%s" counts %s', (text, entry) => expect(told(text)?.join('; ')).toBe(entry))

// Here the wording is a model's, often just a noun and a sum, and the direction of the money has
// to come from small words. Income shows its metric, a spending shows the bare amount. The same
// word can go either way: “recettes du café” is income and “livre de recettes” a book that was
// bought; “got €20 back” is income and “got a parcel €20” is not. Mixed numerals are added up, so
// 1万2000 is 10000 + 2000. Undefined stands for what asks for a sum or counts nothing.
test.each([
  ["Lily's temperature 38 °C", "Lily's temperature 38 °C"],
  ['pain 4/10', 'pain 4 / 10'],
  ['petrol 21 euros', '21 EUR'],
  ['lent Sam €20', 'lent Sam 20 EUR'],
  ['20 Euro an Sam verliehen', 'Sam verliehen 20 EUR'],
  ['paid €30 for the car I borrowed', '30 EUR'],
  ['lunch €12, Sam owes me half', '12 EUR'],
  ['received €400 deposit from Mrs Murphy', 'income 400 EUR'],
  ['Mrs Murphy paid me €400', 'income 400 EUR'],
  ['got €20 back from Tom', 'income 20 EUR'],
  ['Fahrrad verkauft 80 €', 'income 80 EUR'],
  ["paid the nanny's salary €900", '900 EUR'],
  ["last week's wages €300", 'income 300 EUR'],
  ['got a parcel €20', '20 EUR'],
  ['Paket bekommen 20 €', '20 EUR'],
  ['400 € von Holm bekommen', 'income 400 EUR'],
  ['Einnahme Holm 480 €', 'income 480 EUR'],
  ['incassati 250 € da un cliente', 'income 250 EUR'],
  ['cobrados 250 € de un cliente', 'income 250 EUR'],
  ['encaissés 250 € d’un client', 'income 250 EUR'],
  ['payment from Holm €250', 'income 250 EUR'],
  ['gané 87 con 4 carreras', 'income 87'],
  ['earned 170 from room 3', 'income 170'],
  ['climbed 1500 ft', 'climbed ft 1500'],
  ['taxi 1万2000円', '12000 JPY'],
  ['4 Fahrten, 87 verdient', 'income 87'],
  ['spent 12 with 3 friends', '12'],
  ['entrata museo 12 €', '12 EUR'],
  ['me han cobrado 12 €', '12 EUR'],
  ['paid a deposit of €400', '400 EUR'],
  ['taxi back from the airport €30', '30 EUR'],
  ['received 3 parcels', 'received parcels 3'],
  ['café takings €418', 'income 418 EUR'],
  ['recettes du café 362 €', 'income 362 EUR'],
  ['livre de recettes 20 €', '20 EUR'],
  ["maman m'a rendu 20 €", 'income 20 EUR'],
  ['Taschengeld von Oma 20 €', 'income 20 EUR'],
  ['Taschengeld für die Kinder 10 €', '10 EUR'],
  ['tips 34', 'income 34'],
  ['收纳盒 35元', '35 CNY'],
  ['收款 300元', 'income 300 CNY'],
  ['tip at the café €3', '3 EUR'],
  ['took €20 to the market', '20 EUR'],
  ['ça a fait 45 €', '45 EUR'],
  ['9100 pas', 'steps 9100 steps'],
  ['two coffees', 'coffees 2'],
  ["deux verres d'eau", "verres d'eau 2"],
  ['gisteren 6 km gewandeld', 'gewandeld 6 km'],
  ['eergisteren 6 km gewandeld', 'gewandeld 6 km'],
  ['went once', undefined],
  ['azúcar 6,4', 'sugar 6.4'],
  ['tensión de Lucía 13,2 / 8,4', 'pressure 132'],
  ['tensão 14/9', 'pressure 140'],
  ['spending last week', undefined],
  ['runs in the last 7 days', undefined],
  ['blood pressure last three days', undefined],
  ['Blutdruck letzte drei Tage', undefined],
  // Of the second day, the year was money.
  ['spent 2026-03-01 to 2026-03-09', undefined],
  ['spent between Mar 1 and Mar 9', undefined],
  ['spent from 1 to 9 March', undefined],
])('“%s”, written by a model, is logged as %s', (written, entry) => {
  // What isSum takes for a question never reaches logAsWritten. All else must yield an order, or
  // reading its entries throws and the case fails. The message “so and so” holds no number, day or
  // currency, so the written text alone decides.
  const [found] = isSum(written) ? [] : logAsWritten(written, 'so and so')!.entries
  const { metric, value, amount, unit, currency } = found ?? {}
  expect(found && [metric, value ?? amount, unit ?? currency].filter(Boolean).join(' ')).toBe(entry)
})

// A day in the message dates the purchase only if it belongs to the buying. A day of delivery
// (“comes on friday”), a habit (“every monday”) or a plan for the thing bought (“to take home on
// sunday”) leaves it at today. “The kit was 22.99, on friday” looks back to the Friday before,
// 03-06, as today is a Wednesday.
test.each([
  ['ordered, 22.99, comes on friday', '2026-03-11'],
  ['bestellt für 22,99, kommt am Freitag', '2026-03-11'],
  ['ordered it for 22.99, should be here monday', '2026-03-11'],
  ['pedido, 22,99, debería llegar el lunes', '2026-03-11'],
  ['the kit was 22.99, on friday', '2026-03-06'],
  ['the kit was 22.99, they want one every monday', '2026-03-11'],
  ['bought a kit to take home on sunday, 22.99', '2026-03-11'],
  ['comprei um kit para levar no domingo, 22,99', '2026-03-11'],
  ['went to the museum on sunday, 22.99 for a kit', '2026-03-08'],
  ['comprei um kit para jantar ontem, 22,99', '2026-03-10'],
])('“%s” was paid on %s', (message, date) => {
  // The written text is the same for each row and names no day, so the date can come only from the
  // message.
  expect(logAsWritten('spent 22.99 on a fossil kit', message)!.entries[0]!.date).toBe(date)
})

// With several figures in one message, each has its own day, and the written figure tells which
// one is meant. In “gaste 92 en heb el lunes, 45 gas ayer y 12 del paseo” the days stand behind
// their figures, so 92 is of 03-09, 45 of 03-10 and 12 of today. Where the day leads, as in
// “yesterday 45 for petrol and 12 for the trip”, it holds for the 12 as well.
test.each([
  ['blood pressure 124/80', 'bp was 124 over 80 there. and yesterday 130 over 85 at home', '2026-03-11'],
  ['blood pressure 130/85', 'bp was 124 over 80 there. and yesterday 130 over 85 at home', '2026-03-10'],
  ['spent 12 on lunch', 'lunch was 12, and yesterday 30 on petrol', '2026-03-11'],
  ['spent 30 on petrol', 'lunch was 12, and yesterday 30 on petrol', '2026-03-10'],
  ['3 caffè', '3 caffè, ieri solo 2', '2026-03-11'],
  ['ran 5 km', 'ran 5k in 30 min, yesterday', '2026-03-10'],
  ['spent 9 on parking', 'yesterday petrol was 30, 9 for parking', '2026-03-10'],
  ['spent 92 on HEB', 'gaste 92 en heb el lunes, 45 gas ayer y 12 del paseo', '2026-03-09'],
  ['spent 45 on gas', 'gaste 92 en heb el lunes, 45 gas ayer y 12 del paseo', '2026-03-10'],
  ['spent 12 on the trip', 'gaste 92 en heb el lunes, 45 gas ayer y 12 del paseo', '2026-03-11'],
  ['spent 12 on the trip', 'on Monday 92 at Aldi, yesterday 45 for petrol and 12 for the trip', '2026-03-10'],
  ['worked 4.5 hours', 'gestern sechs stunden neubau und heut viereinhalb ach ja und montag acht', '2026-03-11'],
  ['worked 4.5 hours', 'gestern sechs stunden neubau und heut viereinhalb ach ja un montag acht', '2026-03-11'],
  ['earned 450 rent', 'mi ha dato 450 di affitto ne mancano 100 me li dà venerdì', '2026-03-11'],
  ['worked 6 hours', 'sechs stunden gestern und viereinhalb heute', '2026-03-10'],
])('“%s”, written for “%s”, is of %s', (written, message, date) => {
  // The figure has to be found in the message even where it is spelled out: 4.5 is “viereinhalb”
  // and 6 is “sechs”. A day that goes with another sum is passed over, as the Friday on which the
  // missing 100 are due.
  expect(logAsWritten(written, message)!.entries[0]!.date).toBe(date)
})

test('units that were counted before are no money, right after something was paid', () => {
  // Neither a unit nor a currency is named here, so the message alone would fit both money and
  // doses.
  const message = 'fueron 14 en la mañana y 12 ahorita'
  lifeLog98Add({ kind: 'health', metric: 'Unidades de insulina', value: 14, note: '', date: '2026-03-10' })
  // This spending is added last, which makes it the nearest thing to go on from. It must not pull
  // the 14 over to money.
  lifeLog98Add({ kind: 'budget', amount: 1134.5, currency: 'MXN', note: 'útiles' })
  // An array given to toMatchObject has to match in length too, so the 12 of the message may not
  // turn up as a second entry. Fields that are not listed are free to differ.
  expect(logAsWritten('14 unidades de insulina', message)!.entries).toMatchObject([{ kind: 'health', value: 14 }])
})

// “Anoche” tells when the supper was, so the 131 measured while fasting stays with today. Where
// “ayer en la noche” goes with the figure itself, before it or after it, the date is 03-10.
test.each([
  ['131 en ayunas, me cené un tamal anoche jaja', '2026-03-11'],
  ['131, ayer en la noche', '2026-03-10'],
  ['ayer en la noche salí en 131', '2026-03-10'],
])('the blood sugar of “%s” is that of %s', (message, date) => {
  expect(logAsWritten('glucosa 131', message)!.entries[0]!.date).toBe(date)
})

test('“82 kg” is a weight for who has told theirs, and “yesterday 83 kg” right after it', () => {
  // Takes the road of a real message: a question gives null, else the model's wording is read, and
  // the user's own message is tried if that gives no order. Finding no order in either would give
  // undefined, which is not the same as null to the checks below.
  const entryOf = (written: string, message: string) =>
    isSum(written, message) ? null : (logAsWritten(written, message) ?? logOrder(message))?.entries[0]
  // Only null passes, so isSum itself has to hold “83 kg” back while no weight is known. An order
  // that merely was not found would be undefined and fail.
  expect(entryOf('83 kg', 'gestern warns 83')).toBeNull()
  expect(entryOf('82 kg', 'ich wiege heute 82 kilo')).toMatchObject({ metric: 'weight', value: 82 })
  // The stored weight is 69 days old by the faked clock and still makes the next kilograms a
  // weight.
  lifeLog98Add({ kind: 'health', metric: 'weight', value: 82, unit: 'kg', note: '', date: '2026-01-01' })
  expect(entryOf('gestern 83 kg', 'gestern warns 83')).toMatchObject({ metric: 'weight', value: 83 })
})

// Shows which of several numbers is the one to keep. “3 coffees 8.40” costs 8.4 and keeps the 3 in
// its note; a time such as 15:50 or 4:32 stays in the note as well. Sets lifted with a weight
// count the weight: “squats 3x12 at 40 kg” has the value 40 and the note 3×12, whereas sets
// without a weight are multiplied.
test.each([
  ['taxi 29', { kind: 'budget', amount: 29, note: 'taxi' }],
  ['benzina 40', { kind: 'budget', amount: 40, note: 'benzina' }],
  ['2 Kästen Wasser fürs Team 11,98', { kind: 'budget', amount: 11.98, note: '2 Kästen Wasser fürs Team' }],
  ['earned 87 from 4 fares', { kind: 'health', value: 87, note: '4 fares' }],
  ['3 coffees 8.40', { kind: 'budget', amount: 8.4, note: '3 coffees' }],
  ['push-ups 40', { kind: 'health', value: 40 }],
  ['gave Leo 5 ml calpol at 15:50', { kind: 'health', value: 5, note: '15:50' }],
  ['1 km run in 4:32', { kind: 'health', value: 1, note: 'in 4:32' }],
  ['glucosa 168 dos horas después de comer', { metric: 'sugar', value: 168, note: 'dos horas después de comer' }],
  ['glicose 109', { metric: 'sugar', value: 109, note: '' }],
  ['push-ups 40 lb', { kind: 'health', value: 40, unit: 'lb' }],
  ['squats 3x12 at 40 kg', { metric: 'squats', value: 40, unit: 'kg', note: '3×12' }],
  ['Kniebeugen 3x12 mit 40 kg', { metric: 'Kniebeugen', value: 40, unit: 'kg', note: '3×12' }],
  ['3 sets of 8 deadlifts with 80 kg', { metric: 'deadlifts', value: 80, unit: 'kg', note: '3×8' }],
  ['sentadillas 4x10 con 30 kg', { metric: 'sentadillas', value: 30, note: '4×10' }],
  ['panca piana 60 kg 5x5', { metric: 'panca piana', value: 60, note: '5×5' }],
])('“%s” is money without a currency, where nobody would count it', (written, entry) => {
  // This comes first because the log wish chooses by isSum between adding up and writing down. A
  // price taken for a question would never be stored.
  expect(isSum(written)).toBe(false)
  expect(logAsWritten(written, written)!.entries).toMatchObject([entry])
})

// A part named within a total is taken out of it, so that both together still make what was paid:
// 47.20 with 13 “of which” for nappies gives 34.2 + 13. The part keeps the shop in its note, as
// “nappies, Aldi”. Where “and” merely adds a purchase, as with petrol, the first amount stays
// whole. “Including tip” names no amount, so there is nothing to take off.
test.each([
  ['spent 47.20 at Aldi, of which 13 on nappies', 'Aldi 34.2; nappies, Aldi 13'],
  ['spent 47 at Aldi, 13 of that on nappies', 'Aldi 34; nappies, Aldi 13'],
  ['spent 50 on shoes and 20 on a cab, including tip', 'shoes 50; cab including tip 20'],
  ['62 € bei Rewe, davon 9 € für Katzenfutter', 'Rewe 53; Katzenfutter, Rewe 9'],
  ['spent 47.20 at Aldi, and 13 on petrol', 'Aldi 47.2; petrol 13'],
  ['spent 10.20 on 3 coffees', '3 coffees 10.2'],
  ['gastei 9 em 2 cafés e 3 bolos', '2 cafés e 3 bolos 9'],
  ['spent 5 on bread and 3 on milk', 'bread 5; milk 3'],
])('“%s” counts nothing twice: %s', (written, wanted) => {
  // Notes and amounts are compared in one string, so a wrong split, a missing part and a changed
  // order each show up. Numbers print without trailing zeros, hence 47.2 for 47.20.
  const { entries } = logAsWritten(written, written)!
  expect(entries.map(({ note, amount }) => `${note} ${amount}`).join('; ')).toBe(wanted)
})

test('of a blood pressure lying and one standing, both are kept', () => {
  // The message holds only the first reading, so the second must survive from the model's wording
  // alone. The name is written once and goes to both.
  const { entries } = logAsWritten("Colin's blood pressure 118/70 lying and 96/60 standing", 'bp was 118 over 70 …')!
  expect(entries).toMatchObject([
    { metric: 'pressure', value: 118, note: '118/70, lying', of: 'Colin' },
    { metric: 'pressure', value: 96, note: '96/60, standing', of: 'Colin' },
  ])
})

// The word for the posture may stand before its figures as well as behind them, and each reading
// takes its own. A part of the day such as “morning” stays in the note, while “today” is left out
// of it.
test.each([
  ['blood pressure lying 118/70, standing 96/60', '118/70, lying; 96/60, standing'],
  ['Blutdruck liegend 118/70 und stehend 96/60', '118/70, liegend; 96/60, stehend'],
  ['tension couché 118/70, debout 96/60', '118/70, couché; 96/60, debout'],
  ['blood pressure 118/70, 96/60', '118/70; 96/60'],
  ['Blutdruck liegend 118/70', '118/70, liegend'],
  ['my blood pressure was 118/70 today', '118/70'],
  ['blood pressure this morning 118/70', '118/70, morning'],
])('of “%s”, each pressure keeps what names it: %s', (written, notes) => {
  expect(
    logAsWritten(written, written)!
      .entries.map(({ note }) => note)
      .join('; '),
  ).toBe(notes)
})

// The model's wording gives no direction here, so the message does, and only by the words that go
// with the same figure. In “ben paid me back 12, beer 5” the income belongs to the 12, and the
// beer stays a spending. “Took 418” at a café is income, “took 60 out of the machine” is not.
// Buying words do not turn a count into a price either: “bought 3 lemons” is 3 lemons, but “bought
// meat, 120” is money.
test.each([
  ['café €418', 'cafe took 418 today!!', 'income'],
  ['cash €60', 'took 60 out of the machine', 'budget'],
  ['falafel €6.50', 'home. 38 in tips and 6.50 gone on a falafel', 'budget'],
  ['beer €5', 'ben paid me back 12, beer 5', 'budget'],
  ['shoes €50', 'shoes 50 and i got paid 300', 'budget'],
  ['Pizza €12', 'gehalt ist da, 2100. pizza 12', 'budget'],
  ['benzina €30', 'arrivato lo stipendio, 1500, poi 30 di benzina', 'budget'],
  ['bike €80', 'coffee 3 euros, and I sold the bike for 80', 'income'],
  ['carne 120', 'Comprei, 120 de carne', 'budget'],
  ['meat 120', 'home, bought meat, 120', 'budget'],
  ['Fleisch 45', 'Fleisch gekauft, 45', 'budget'],
  ['lemons 3', 'bought 3 lemons', 'lemons'],
  ['squats 20', 'bought a mat and did 20 squats', 'squats'],
  ['push-ups 30', 'did 30 push-ups, the mat cost 20', 'push-ups'],
  ['Seiten 30', 'hab 30 Seiten gelesen, das Buch hat 12 gekostet', 'Seiten'],
  ['shoes 64', 'ordered them, they cost 64', 'budget'],
])('“%s”, written for “%s”, is %s', (written, message, kind) => {
  // A spending has no metric, so “budget” stands in for it. Destructuring the first element also
  // makes the case fail if there are no entries.
  const [{ metric = 'budget' }] = logAsWritten(written, message)!.entries as [{ metric?: string }]
  expect(metric).toBe(kind)
})

// In each of them the words of the user look like the other way.
test.each([
  ['spent 30 on a haircut', 'Haarschnitt bekommen, 30 Euro', 'budget'],
  ['spent 40 on a massage', 'me dio un masaje, 40 euros', 'budget'],
  ['spent 8000 on coffee', '손님 커피 사줬음 8000원', 'budget'],
  ['spent 45 on shirts', 'got 3 shirts from H&M 45 euros', 'budget'],
  ['earned 800 rent of the lodger', 'room 3 paid her rent 800', 'income'],
  ['earned 650 Miete', 'Untermieter hat 650 Miete bezahlt', 'income'],
  ['received £170 from room 3', 'room 3 paid 170, card', 'income'],
])('“%s” is what a model has read in “%s”, and stays %s', (written, message, way) => {
  // The verb in the written text wins here: “earned 800 rent of the lodger” remains income
  // although the message says “paid”. Comparing the whole array makes sure that no second entry
  // comes of it.
  const entries = logAsWritten(written, message)!.entries.map(({ metric = 'budget' }) => metric)
  expect(entries).toEqual([way])
})

// A currency left out by the model is taken from the message, but only from the same figure.
// “Lunch 12, and 30 euros are still in my purse” gives the lunch none, since the euros belong to
// the 30. One that the model wrote stays, as the dollars of the peonies do beside the 20 euros.
test.each([
  ['spent 22 on Pfingstrosen', 'Hab sie. Pfingstrosen, 22 Euro', 'EUR'],
  ['earned 120 on bolo', 'entreguei o primeiro, recebi 120 reais', 'BRL'],
  ['spent 12 on lunch', 'lunch 12, and 30 euros are still in my purse', ''],
  ['speso 12 dal fruttivendolo', 'speso 12 euro dal fruttivendolo, anzi 14', 'EUR'],
  ['spent $22 on peonies', 'peonies, 22 dollars for the 20 euros I had', 'USD'],
])('“%s”, written for “%s”, is in the currency that was said: %s', (written, message, money) => {
  // A spending has its money in currency and income has it in unit. The ?? is needed because an
  // empty currency is a result of its own here, which || would skip.
  const [{ currency, unit }] = logAsWritten(written, message)!.entries as [{ currency?: string; unit?: string }]
  expect(currency ?? unit).toBe(money)
})

// A number that the user corrects replaces the model's figure: 14 becomes 41, and 85 becomes 58.
// If the model has already taken the corrected one, it stays. “No 2 weeks without it” counts weeks
// and corrects nothing, and “41 for the tyre” is a different purchase.
test.each([
  ['spent 14 on petrol', '14 quid on petrol, no 41, cant type', 41],
  ['speso 85 di luce', 'pagati 85 di luce, anzi no, 58', 58],
  ['spent 41 on petrol', '14 quid on petrol, no 41', 41],
  ['spent 14 on petrol', '14 quid on petrol, no 2 weeks without it', 14],
  ['spent 14 on petrol', '14 quid on petrol, and 41 for the tyre', 14],
])('“%s”, written for “%s”, counts %d', (written, message, amount) => {
  expect(logAsWritten(written, message)!.entries).toMatchObject([{ amount }])
})

// A short follow-up borrows its subject from what was logged or asked before. The old period and
// the counted amount go, and the new clause is put behind the rest: “spent 12 on lunch” and “and
// last week?” make “spent on lunch and last week?”. Null comes back where the clause brings in
// something more, such as a place, where it looks ahead, or where it asks nothing.
test.each([
  ['How much have I spent this week?', 'n last week?', 'how much have i spent n last week?'],
  ['speso questa settimana', 'e la settimana scorsa?', 'speso e la settimana scorsa?'],
  ['How much have I spent this week?', 'and last week in Rome?', null],
  ['How much have I spent this week?', 'and next week?', null],
  ['spent 12 on lunch', 'and last week?', 'spent on lunch and last week?'],
  ['ran 5 km today', 'und letzte Woche?', 'ran und letzte Woche?'],
  ['2 coffees', 'last week was better', null],
  ['2 coffees', 'last week', null],
])('after “%s”, “%s” asks “%s”', (before, clause, wanted) => {
  // The earlier text is given as a fenced log block in ordered. The visible content says only
  // “Logged”, so the subject cannot come from there.
  const ordered = `\`\`\`log\n${before}\n\`\`\``
  const chat = newChat('Any', { messages: [{ role: 'assistant', content: 'Logged', ts: 1, ordered }] })
  expect(sumGoingOn(clause, chat)).toBe(wanted)
})

// The latest log block, “and another one after lunch”, does not say of what. Both readers have to
// look past it to the coffees before.
test('“another one” is the same once more, and “and last week?” behind that asks for it', () => {
  lifeLog98Add({ kind: 'health', metric: 'coffees', value: 1, unit: '', note: '' })
  const messages = ['2 coffees', 'and another one after lunch'].map((text, ts) => ({
    ...{ role: 'assistant' as const, content: 'Logged', ts },
    ordered: `\`\`\`log\n${text}\n\`\`\``,
  }))
  const chat = newChat('Any', { messages })
  // “Another one” adds 1 and does not repeat the 2 of the first message.
  expect([sumGoingOn('and last week?', chat), loggedAgain('and another one', chat)]).toEqual([
    'coffees and last week?',
    '1 coffees',
  ])
})

// “The same” repeats the whole entry without its old day, so “swam 20 lengths yesterday” comes
// back as “swam 20 lengths”. “Another” counts one of the same thing, and “20 more” puts in its own
// number: 30 pushups become 20, not 50. Nothing is repeated if no day is named with “the same”, if
// the day is still to come, if it is for somebody else, or if the earlier text was a question.
// “Another one” after 5 km gives null as well, since a distance has no single piece.
test.each([
  ['gym 45 min', 'same again today', 'gym 45 min'],
  ['gimnasio 1 hora', 'hoy lo mismo', 'gimnasio 1 hora'],
  ['swam 20 lengths yesterday', 'did the same this morning', 'swam 20 lengths'],
  ['gym 45 min', 'yesterday too', 'gym 45 min'],
  ["30 min de vélo aujourd'hui", 'hier aussi', '30 min de vélo'],
  ['spent 12,50 on parking yesterday', 'same again today', 'spent 12,50 on parking'],
  ['gym 45 min', 'same again tomorrow', null],
  ['gym 45 min', 'the same', null],
  ['gym 45 min', 'me too', null],
  ['gym 45 min', 'yesterday was nice too', null],
  ['gym 45 min', 'the same for Ben today', null],
  ['spent this week', 'same again today', null],
  ['2 coffees', 'and another one after lunch', '1 coffees'],
  ['2 coffees', 'just had another coffee', '1 coffees'],
  ['1 kaffee', 'noch einen', '1 kaffee'],
  ['1 caffè', 'e un altro adesso', '1 caffè'],
  ['2 cafés', 'y otro ahora después de comer', '1 cafés'],
  ['30 pushups', 'and 20 more', '20 pushups'],
  ['ran 5 km', 'and 2 more', 'ran 2 km'],
  ['ran 5 km', 'another one', null],
])('after “%s”, “%s” logs “%s”', (before, clause, wanted) => {
  lifeLog98Add({ kind: 'health', metric: 'coffees', value: 2, unit: '', note: '' })
  const ordered = `\`\`\`log\n${before}\n\`\`\``
  const chat = newChat('Any', { messages: [{ role: 'assistant', content: 'Logged', ts: 1, ordered }] })
  expect(loggedAgain(clause, chat)).toBe(wanted)
})

// A result from loggedAgain lets the log wish act without any order from the user, so a false hit
// would write an entry nobody asked for. These clauses sound like a repeat but are a saying, a
// wish, a plan, a refusal, a question or about another thing. A bare “2 more” is too little, too.
test.each([
  'another one bites the dust',
  'ugh, another meeting',
  'noch eine frage',
  'I need another one',
  'another one tomorrow',
  'and another 2 tonight',
  'maybe another one later',
  'no, not another one',
  'should I have another one?',
  'one more for the road',
  'and 2 more days until Friday',
  '2 more',
])('after 2 coffees, “%s” logs none', (clause) => {
  // The coffees are stored and stand in the chat, as for the clauses that do count, so null can
  // only be due to the wording.
  lifeLog98Add({ kind: 'health', metric: 'coffees', value: 2, unit: '', note: '' })
  const ordered = '```log\n2 coffees\n```'
  const chat = newChat('Any', { messages: [{ role: 'assistant', content: 'Logged', ts: 1, ordered }] })
  expect(loggedAgain(clause, chat)).toBe(null)
})

// Only the half that is named changes, the other is kept: 138 for the upper makes 138/79, and 82
// for the lower makes 128/82. A number that does not say which half it mends, or that has a unit
// of its own such as kg, changes nothing.
test.each([
  ['upper one was 138 sorry', '138/79'],
  ['perdona, 82 la baja', '128/82'],
  ['sorry, 12', undefined],
  ['sorry, 82 kg', undefined],
])('of a blood pressure of 128/79, “%s” leaves %s', (text, both) => {
  expect(pressureMended('128/79', text)?.note).toBe(both)
})

test('what a small model has put into columns is one entry in plain words', () => {
  // The bars become single spaces. asPrice then has to leave the text alone, as it says “spent”
  // already.
  expect(log.settles?.({ what: 'spent | 23.50 euros | pizza' })).toEqual({ what: 'spent 23.50 euros pizza' })
})

test('“23.60” alone is a price, and right after a weight of 83.40 none', () => {
  // Two decimals make a lone number a price, one decimal does not, and a text that has words of
  // its own is left as it is.
  expect([asPrice('23.60'), asPrice('7.5'), asPrice('bus 3.40')]).toEqual(['spent 23.60', '7.5', 'bus 3.40'])
  // With this weight of the same day in the log, 82.90 is more likely the next weighing than a
  // price.
  lifeLog98Add({ kind: 'health', metric: 'weight', value: 83.4, unit: 'kg', note: '', date: '2026-03-11' })
  expect(asPrice('82.90')).toBe('82.90')
  // The message says “weight”, which outdoes the “spent” of the model. The next line has the same
  // figure and the same stored weight, and the shoes in its message keep it a spending.
  expect(logAsWritten('spent 89.40', 'my weight today is 89.40')!.entries).toMatchObject([{ metric: 'weight' }])
  expect(logAsWritten('spent 89.40', 'running shoes, 89.40')!.entries).toMatchObject([{ kind: 'budget' }])
})

// Tells whose measurement it is, so that the figures of a child, a parent, a pet or a patient do
// not mix with the user's own; undefined means the user. Titles belong to the name, and a
// possessive ending goes: “Papas” becomes “Papa”. Somebody who was only present does not count:
// the doctor at whose practice it was measured, or the company on a walk. Nor does a price have
// such an owner, as “Dad's lunch €12” shows.
test.each([
  ['Nina ha dormito 5 ore di fila', 'Nina'],
  ['trag ein dass nina 5 stunden geschlafen hat', 'nina'],
  ['my son slept 9 hours', 'son'],
  ['the baby weighs 4.2 kg', 'baby'],
  ['ma sœur a couru 10 km', 'sœur'],
  ["Dad's blood pressure 150/90", 'Dad'],
  ["dad's sugar 7.8", 'dad'],
  ['glicemia di papà 6,9', 'papà'],
  ['Papas Blutzucker 140', 'Papa'],
  ['my sugar was 5.4', undefined],
  ['peso do bebê 5,2 kg', 'bebê'],
  ['Gewicht der Katze 4,1 kg', 'Katze'],
  ['baby weight 4.8 kg', 'baby'],
  ['dog walk 3 km', undefined],
  ['Blutdruck von Papa 150/90', 'Papa'],
  ['presión de Toño 135/88', 'Toño'],
  ['pressão do Toño 12 por 8', 'Toño'],
  ['glucosa de mi suegra 110', 'suegra'],
  ['blood pressure Frau Petersen 178/96', 'Frau Petersen'],
  ["Mrs Hall's blood pressure 150/90", 'Mrs Hall'],
  ["blood pressure of Mrs O'Brien 150/90", "Mrs O'Brien"],
  ['blood pressure of Herr von Eicken 149/91', 'Herr von Eicken'],
  ['blood pressure of Frau Dr. Schulze-Marx 138/82', 'Frau Dr. Schulze-Marx'],
  ['pressione della signora Russo 140/80', 'signora Russo'],
  ['tension de M. Petit 13/8', 'M. Petit'],
  ['blood pressure of mevrouw De Wit 150/85', 'mevrouw De Wit'],
  ['178/96 Frau Petersen', 'Frau Petersen'],
  ['pressão da dona Maria 12 por 8', 'dona Maria'],
  ['my blood pressure at Dr Webb was 130/80', undefined],
  ['Tension 13/8 chez le Dr Petit', undefined],
  ['walked 8 km with Frau Huber', undefined],
  ['5 km mit Herrn Huber gelaufen', undefined],
  ['weight 70, Dr. Miller is pleased', undefined],
  ['ran 500 m. Felt good', undefined],
  ["Dad's lunch €12", undefined],
  ["today's weight 71 kg", undefined],
  ['finally slept 7 hours', undefined],
  ['Yesterday I ran 5 km', undefined],
  ['my pulse is 62', undefined],
  ['walked Otto 40 min', undefined],
  ['ha dormido 5 horas', undefined],
])('“%s” is the number of %s', (written, who) => expect(logAsWritten(written, written)!.entries[0]!.of).toBe(who))

// A day behind “but” is that of the payment only if its clause is about the payment. “But that was
// on Saturday” goes back to 03-07, while “but the fish i get on Saturday” speaks of another errand
// and leaves today. A day that is only compared with, as in “mehr als gestern”, dates nothing.
// Some rows are in capitals and lack accents, and must be read all the same.
test.each([
  ['spent 9.50 at the market but the fish i get on Saturday', '2026-03-11'],
  ['spent 9.50 at the market but that was on Saturday', '2026-03-07'],
  ['spent 9.50 at the market but on Saturday', '2026-03-07'],
  ['9.50 au marché, mais c’était samedi', '2026-03-07'],
  ['9.50 au marché mais hier', '2026-03-10'],
  ['HO SPESO 9.50 MA IL BACCALA LO PRENDO SABATO', '2026-03-11'],
  ['Metzger 9.50, den Fisch hol ich Samstag', '2026-03-11'],
  ['9.50 de carne y el pescado lo compro el sábado', '2026-03-11'],
  ['9.50, mehr als gestern', '2026-03-11'],
  ['9.50, plus cher qu’hier', '2026-03-11'],
  ['9.50 CHE E MEGLIO DI IERI', '2026-03-11'],
  ['9.50 ieri', '2026-03-10'],
])('“%s” was spent on %s', (message, day) => {
  expect(logAsWritten('spent 9.50 on food', message)!.entries[0]!.date).toBe(day)
})

// A minus belongs to the value where it stands directly before the only number, as for a freezer
// at -18. In “flat 2 -18” the 2 comes first and is what counts.
test.each([
  ['freezer temperature -18 °C', -18],
  ['freezer -18', -18],
  ['freezer 18', 18],
  ['flat 2 -18', 2],
])('“%s” counts %s', (written, value) => expect(logAsWritten(written, written)?.entries[0]?.value).toBe(value))

// With money the minus only shows that it went out. The amount is stored as a positive 3.5,
// because the kind of the entry already says that it was spent.
test.each(['coffee -3.50', 'log rent -3.50', 'spent 3.50'])('“%s” was spent, as in the list of a bank', (written) => {
  expect(logAsWritten(written, written)?.entries[0]).toMatchObject({ kind: 'budget', amount: 3.5 })
})

// The 12 is 4 × 3 and stands nowhere in the message, so no currency can be found beside it. It is
// taken from the price for one night.
test.each([
  ['parking przy szpitalu 4 funty za noc, 3 noce', 'GBP'],
  ['parking 4 euros a night, 3 nights', 'EUR'],
])('what “%s” comes to is %s', (message, currency) => {
  expect(logAsWritten('spent 12 on parking', message)!.entries[0]).toMatchObject({ amount: 12, currency })
})

test('of two patients, each has her own average', () => {
  // The values are far enough apart to show any mixing: an average over both would be 70 kg.
  for (const [of, value] of [
    ['Frau Petersen', 60],
    ['Frau Meier', 80],
  ] as const)
    lifeLog98Add({ kind: 'health', metric: 'weight', value, unit: 'kg', note: '', of })
  // The first question uses the surname alone and must still find its patient. The last name is
  // not in the log, and its answer must give no weight at all rather than somebody else's.
  const told = ['Petersen', 'Frau Meier', 'Frau Krause'].map((name) =>
    answerFrom(lifeLog98List(), questionAsWritten(`average weight of ${name}`, ''), 'Hi'),
  )
  expect(told).toEqual([
    expect.stringContaining('60 kg'),
    expect.stringContaining('80 kg'),
    expect.not.stringContaining('kg'),
  ])
})

test('a question that a model has put into full words has its span and its purpose from there', () => {
  lifeLog98Add({ kind: 'budget', amount: 62, currency: 'EUR', note: 'Sprit' })
  // “Und letzte?” does not say the last what, so the week comes from the model's wording. Last
  // week begins on Monday, 03-02.
  expect(questionAsWritten('Ausgaben letzte Woche', 'und letzte?')).toMatchObject({
    metric: 'budget',
    period: { from: '2026-03-02' },
  })
  // Here it is the other way round: the month stands in the message, and the written text has only
  // the purpose, which is kept in lower case.
  expect(questionAsWritten('Sprit', 'und für Sprit diesen Monat?')).toMatchObject({
    metric: 'budget',
    about: 'sprit',
    period: { from: '2026-03-01' },
  })
})

// What follows “without” is taken off the sum: of 866.30 and 8.50 the order goes, and 8.50 is
// left. Diesel is in no entry, so nothing is taken off and the whole 874.80 is given. The answer
// names what it left out and writes decimals as the language of the question does.
test.each([
  ['how much did I spend this month without the order?', 'Spending (without order) this month: 8.50 EUR'],
  ['Quanto gastei este mês, sem a encomenda?', 'Gastos (sem encomenda) este mês: 8,50 EUR'],
  ['quanto gastei esse mês, sem a encomenda?', 'Gastos (sem encomenda) este mês: 8,50 EUR'],
  ['Wie viel hab ich diesen Monat ausgegeben, außer für Diesel', 'Ausgaben diesen Monat: 874,80'],
])('“%s” counts all else', (text, answer) => {
  // Both words stand in one note, so the same entry serves the English and the Portuguese rows.
  lifeLog98Add({ kind: 'budget', amount: 866.3, currency: 'EUR', note: 'order, encomenda' })
  lifeLog98Add({ kind: 'budget', amount: 8.5, currency: 'EUR', note: 'lunch' })
  expect(answerFrom(lifeLog98List(), logQuestion(text)!, text)).toContain(answer)
})

// The rent is the only entry, so nothing remains to be added up. Without naming the exception, the
// answer would read as if no money had been spent at all.
test('where all of it is left out, the answer says so', () => {
  lifeLog98Add({ kind: 'budget', amount: 940, currency: 'EUR', note: 'rent' })
  const text = 'what did I spend this month, not counting the rent?'
  expect(answerFrom(lifeLog98List(), logQuestion(text)!, text)).toContain('spending (not counting rent) this month')
})

test('what is to be left out by a name that the log lacks, a model finds among its entries', () => {
  lifeLog98Add({ kind: 'budget', amount: 12.8, currency: 'EUR', note: 'ointment' })
  const question = logQuestion('how much did I spend today without the chemist’s?')!
  // “Chemist’s” matches no note, so the entries are handed on for a model to judge whether the
  // ointment is meant. Once the name itself is in the log, as on the next line, there is nothing
  // to judge and the text is empty.
  expect(othersThen(lifeLog98List(), question)).toContain('ointment')
  expect(othersThen(lifeLog98List(), logQuestion('how much did I spend today without the ointment?')!)).toBe('')
})

test.each([
  ['uitgegeven aan koffie', true],
  ['uitgegeven zonder de lunch', true],
  ['coffee', true],
  ['koffie', false],
])('in a language that no list knows, a model reads what was spent on “%s”: %s', (about, isRead) => {
  // The inner tube is the witness. None of the questions asks for it, so finding it among the rows
  // shows that the entries were handed over to be read, and not just the matching ones.
  for (const what of ['koffie', 'een binnenband', 'lunch'])
    lifeLog98Add({ kind: 'budget', amount: 12, currency: 'EUR', note: `uitgegeven aan ${what}` })
  const rows = spentUnread(lifeLog98List(), { metric: 'budget', about, period: null })
  expect(rows.includes('binnenband')).toBe(isRead)
})

// “Without” is part of the name here and leaves nothing out, unlike in the questions about
// spending. The counter has no known measure, so metric is empty and about has to find it.
test('days without something are counted by that name', () => {
  lifeLog98Add({ kind: 'health', metric: 'days without smoking', value: 12, unit: '', date: '2026-03-10' } as never)
  expect(logQuestion('How many days without smoking do I have?')).toMatchObject({
    metric: '',
    about: expect.stringContaining('smoking'),
  })
})

test('“I think” says not what a number is', () => {
  // The words behind the number only say how sure the user is. Taken for a name, they would start
  // a count called “je crois”.
  expect(logOrder('1,31 je crois, note-le')).toBeNull()
  expect(logOrder('4,5 glaube ich, trag das ein')).toBeNull()
  // An account is no sum.
  expect(logOrder('my savings account is GB29 NWBK 6016 1331 9268 19, note it')).toBeNull()
})

test('two numbers of one sentence go to what each of them counts', () => {
  // Each verb takes the distance next to it. A single entry, or the two distances swapped, would
  // falsify both sums.
  expect(told('I cycled 20 km and ran 5 km, log it')).toEqual(['cycle 20 km 03-11', 'run 5 km 03-11'])
})

// Words such as log, track and “trag … ein” have other uses, and a number nearby does not make
// them an order to this log: these are a login, an appointment, a parcel, a conversion and a
// story.
test.each([
  'The server log shows 10 errors',
  'How far is 10 km in miles?',
  'Write a story about a man who ran away',
  'log it',
  'Log in to the server',
  'Log into my account at 5 pm',
  'Trag den Termin am 5. Mai um 10 Uhr ein',
  'Convert 5 miles to km',
  'Track my parcel',
])('"%s" orders nothing', (text) => {
  const order = logOrder(text)
  // Three outcomes are fine: no order at all, entries that nobody ordered, or an order that has no
  // entries, which may be all that “log it” gives.
  expect(order?.isOrdered && order.entries.length > 0).toBeFalsy()
})

// Each question has to give a measure and a span. “This week” runs on to Sunday, 03-15, whereas
// “since Monday” ends today. “The last 7 days” include today and so begin on 03-05. The sleep of
// last night is found under today, the day on which it is logged. A span without a name of its own
// is written out as dates, in the language of the question.
test.each([
  ['How far did I run this week?', 'run', 'this week', '03-09 03-15'],
  ['how much have i run this wk', 'run', 'this week', '03-09 03-15'],
  ['Wie weit bin ich diese Woche gelaufen?', 'run', 'diese Woche', '03-09 03-15'],
  ['Wie viel habe ich letzten Monat ausgegeben?', 'budget', 'letzten Monat', '02-01 02-28'],
  ['Was habe ich gestern ausgegeben?', 'budget', 'gestern', '03-10 03-10'],
  ['How much did I get paid this month?', 'income', 'this month', '03-01 03-31'],
  ['How much did I spend since Monday?', 'budget', 'March 9\u2009–\u200911', '03-09 03-11'],
  ['combien jai dépensé depuis hier, sois gentil', 'budget', '10–11 mars', '03-10 03-11'],
  ['How much did I spend yesterday?', 'budget', 'yesterday', '03-10 03-10'],
  ['¿Cuánto corrí esta semana?', 'run', 'esta semana', '03-09 03-15'],
  ["Combien de kilomètres j'ai couru cette semaine ?", 'run', 'cette semaine', '03-09 03-15'],
  ['我这周跑了多少公里?', 'run', '本周', '03-09 03-15'],
  ['How much did I spend since the start of this month?', 'budget', 'this month', '03-01 03-31'],
  ['How long did I sleep in February?', 'sleep', 'in February 2026', '02-01 02-28'],
  ['Wie lange habe ich letzte Nacht geschlafen?', 'sleep', 'heute', '03-11 03-11'],
  ['¿Cuántos kilómetros he corrido este mes?', 'run', 'este mes', '03-01 03-31'],
  ['How many steps did I walk in the last 7 days?', 'steps', 'in the last 7 days', '03-05 03-11'],
  ['How many steps did I walk these three days?', 'steps', 'in the last 3 days', '03-09 03-11'],
])('"%s" is answered from the log', (text, metric, name, days) => {
  const { period, metric: found } = logQuestion(text)!
  expect([found, period?.name]).toEqual([metric, name])
  expect(`${period?.from.slice(5)} ${period?.to.slice(5)}`).toBe(days)
})

// Null means that the log must not answer. A sum would be wrong or beside the point for advice,
// general knowledge, conversions, another person's figures, or counts that only sound like
// exercise, such as tests that were “run”.
test.each([
  'How far can I run this week with a sore knee?',
  'How much should I spend this month?',
  'How many steps are there in this recipe?',
  'How far is it to Vienna?',
  'How much does a bike cost this week?',
  'How many people ran the marathon this year?',
  'How many tests did I run this week?',
  'How many cycles did I run in the washing machine?',
  'Wie viel sollte ich diese Woche schlafen?',
  'How many words did I write?',
  'Wie lange dauert ein Marathon?',
  'Track my spending this month',
  'How far did my son walk today?',
  'How much does my son weigh?',
  '他这周跑了多少公里？',
  'I spent 20 dollars on lunch yesterday, how much is that in euros?',
  // When that was, or for what, stands in the talk: the sum of all would be wrong.
  'What did I spend over the holidays?',
  'What did I spend on our trip?',
  'and what did I spend since then',
  // Two sums
  'How much did I earn yesterday, and how much did I spend?',
])('"%s" is left to the answer', (text) => {
  expect(logQuestion(text)).toBeNull()
})

test.each(['Combien ai-je dépensé aujourd’hui ?', 'Combien ai-je dépensé hier ?', 'Quanto ho speso oggi?'])(
  'the day in "%s" is nothing that money was spent on',
  (text) => {
    // An empty about asks for the sum of all spending. If the word for the day stayed in it, only
    // entries that mention that word would be looked for.
    expect(logQuestion(text)).toMatchObject({ metric: 'budget', about: '' })
  },
)

// One question may ask for several measures, and they come back in the order in which they were
// named. An activity that only describes something else adds none: running shoes are a purchase,
// and the running before the sleep is a circumstance. Two days joined by “and” remain one
// question.
test.each([
  ['tension et glycémie du 4 mai', 'pressure sugar'],
  ['Blutdruck und Gewicht im Mai', 'pressure weight'],
  ['how did I sleep, walk and run this week', 'sleep walk run'],
  ['income and spending this month', 'income budget'],
  ['spent on bikes and running shoes', 'budget'],
  ['sleep after running and a bath', 'sleep'],
  ['blood pressure on Monday and Tuesday', 'pressure'],
])('“%s” asks for %s', (text, metrics) => {
  lifeLog98Add({ kind: 'health', metric: 'pressure', value: 142, note: '142/85', date: '2026-03-04' })
  const asked = questionsIn(questionAsWritten(text, text), text)
  expect(asked.map(({ metric }) => metric).join(' ')).toBe(metrics)
})

// What bounds the span must not be left over as a purpose, so “since yesterday” is about nothing.
// A real purpose is still found beside it, in lower case.
test.each([
  ['spent since yesterday', ''],
  ['seit gestern ausgegeben', ''],
  ['dépensé depuis lundi', ''],
  ['ausgegeben seit Montag für Essen', 'essen'],
  ['spent between Christmas and New Year on food', 'food'],
])('“%s” is about “%s”', (text, about) => expect(questionAsWritten(text, text)).toMatchObject({ about }))

// Whether the highest, the lowest or the average is wanted may be said in the message, in the
// written text or in both. “More or less” has the words but compares nothing, so how stays
// undefined.
test.each([
  ['temperatura hoje', 'qual foi a febre mais alta hoje?', 'most'],
  ['highest temperature today', 'und das höchste?', 'most'],
  ['température la plus basse', 'et la plus basse ?', 'least'],
  ['weight', 'what was my lowest weight?', 'least'],
  ['sonno in media', 'e in media?', 'average'],
  ['coffee', 'and for coffee, more or less?', undefined],
])('“%s”, asked for with “%s”, wants the %s of it', (written, message, how) =>
  expect(questionAsWritten(written, message).how).toBe(how),
)

test('what has no measure is asked for by its own name, once it is there', () => {
  lifeLog98Add({ kind: 'health', metric: 'push-ups', value: 30 })
  // Push-ups are on no list of measures and are known only from the entry just added. The hyphen
  // is dropped in about. Pages were never logged, so the question about them on the next line is
  // left alone.
  expect(logQuestion('How many push-ups did I do this week?')).toMatchObject({ metric: '', about: 'push ups' })
  expect(logQuestion('How many pages did I read this week?')).toBeNull()
})

// A bare number goes on from the last entry if its size fits: 64.8 after 65.2 kg is a weight,
// after a run of 5 km it is nothing. After the same 65.2, 120 still passes and 140 does not. As
// soon as the text names a thing of its own, such as coffees or lunch, that decides. For who logs
// income by room, “room 3 paid 170” is income too, but “paid 30 room 3” and “room 3 lamp paid 30”
// are spendings.
test.each([
  ['6 today', { metric: 'run', value: 5, unit: 'km' }, 'run 6 km'],
  ['6 after lunch', { metric: 'run', value: 5, unit: 'km' }, 'run 6 km after lunch'],
  ['140 danach', { metric: 'sugar', value: 110, unit: '' }, 'sugar 140 danach'],
  ['gestern 7', { metric: 'run', value: 5, unit: 'km' }, 'run 7 km'],
  ['64.8', { metric: 'weight', value: 65.2, unit: 'kg' }, 'weight 64.8 kg'],
  ['今天64.8', { metric: 'weight', value: 65.2, unit: 'kg' }, 'weight 64.8 kg'],
  ['ieri 64,8', { metric: 'weight', value: 65.2, unit: 'kg' }, 'weight 64.8 kg'],
  ['7.8 in the evening', { metric: 'sugar', value: 6.2, unit: 'mmol/l' }, 'sugar 7.8 in the evening'],
  ['gestern 142 zu 90', { metric: 'pressure', value: 135, note: '135/85' }, 'pressure 142 142/90'],
  ['hoy 9000', { metric: 'steps', value: 8000, unit: 'steps' }, 'steps 9000 steps'],
  ['35 push-ups', { metric: 'push-ups', value: 30 }, 'push-ups 35'],
  ['40 today', { metric: 'push-ups', value: 30 }, 'push-ups 40'],
  // Another thing, however near it is.
  ['6 coffees', { metric: 'run', value: 5, unit: 'km' }, 'coffees 6'],
  ['2 glasses of water', { metric: 'run', value: 3, unit: 'km' }, 'glasses of water 2'],
  ['spent 6 on lunch', { metric: 'run', value: 5, unit: 'km' }, 'budget 6 lunch'],
  ['6 hours of sleep', { metric: 'run', value: 5, unit: 'km' }, 'sleep 6 h'],
  ['64.8', { metric: 'run', value: 5, unit: 'km' }, ''],
  ['120 today', { metric: 'weight', value: 65.2, unit: 'kg' }, 'weight 120 kg'],
  ['140 today', { metric: 'weight', value: 65.2, unit: 'kg' }, ''],
  // Who counts what the rooms bring in has not spent that.
  ['room 3 paid 170', { metric: 'income', value: 120, note: 'room 1' }, 'income 170 room 3'],
  ['room 4 170', { metric: 'income', value: 120, note: 'room 1' }, 'income 170 room 4'],
  ['chambre 3 a payé 170', { metric: 'income', value: 120, note: 'chambre 1' }, 'income 170 chambre 3'],
  ['3号房付了170', { metric: 'income', value: 120, note: '1号房' }, 'income 170 3号房'],
  ['earned 95 habitación 2', { metric: 'income', value: 120, note: 'habitación 1' }, 'income 95 habitación 2'],
  ['paid 30 room 3', { metric: 'income', value: 120, note: 'room 1' }, 'budget 30 room 3'],
  ['room 3 lamp paid 30', { metric: 'income', value: 120, note: 'room 1' }, 'budget 30 room 3 lamp'],
])('“%s”, as a small model writes it, days after %o, is %s', (written, last, logged) => {
  // The earlier entry is a week old by the faked clock, so going on from it does not need one of
  // the same day. Being spread last, the row may bring a note of its own.
  lifeLog98Add({ kind: 'health', note: '', date: '2026-03-04', ...last })
  vi.setSystemTime(new Date(2026, 2, 11, 9))
  const of = ({ metric, amount, value, unit, note }: NonNullable<ReturnType<typeof logAsWritten>>['entries'][number]) =>
    [metric ?? 'budget', amount ?? value, unit, note].filter(Boolean).join(' ')
  // No order and an order without entries both come out as an empty string, which is what the rows
  // with '' expect.
  expect((logAsWritten(written, written)?.entries ?? []).map(of).join('; ')).toBe(logged)
})

// The day and the month have to be read together: the 5th of last month is 02-05, neither the 5th
// of March nor a month before today. Without a day, “last month” keeps today's and gives 02-11.
test.each([
  ['spent 20 on petrol on the 5th of last month', '2026-02-05'],
  ['20 Euro für Benzin am 5. letzten Monats', '2026-02-05'],
  ['gasté 20 euros en gasolina el 5 del mes pasado', '2026-02-05'],
  ['上个月5号打车花了20元', '2026-02-05'],
  ['20 euro uitgegeven aan benzine op de 5e van vorige maand', '2026-02-05'],
  ['Wydałem 20 zł na benzynę 5 zeszłego miesiąca', '2026-02-05'],
  ['20 kronor på bensin den 5 förra månaden', '2026-02-05'],
  ['spent 20 last month', '2026-02-11'],
])('“%s” is logged for %s', (written, date) => {
  expect(logAsWritten(written, written)!.entries).toMatchObject([{ amount: 20, date }])
})
