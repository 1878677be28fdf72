/*
 * Checks how one message is divided into the order that is carried out and what stands beside it:
 * a question to answer, a fact worth telling, or a wish that no command be run. The first tables
 * give clauseOf the values that an order has taken, and its result goes on to askedBeside as the
 * part already done, so the two are tested as a chain. inTwo gets no such values and has to decide
 * by the words of the message alone. toldBeside is checked twice, row by row for its exact text
 * and over a larger table only for whether it finds anything.
 */
import { expect, test } from 'vitest'
import { deedsOf } from '#wishes/blocks'
import { askedBeside, clauseOf, inTwo, questionFor, refusesToRun, toldBeside } from '#wishes/clauses'
import { read } from '#wishes/read'
import { expectLittleWork } from '../../tests/support/hostile'
import table from './told-beside.tsv?raw'

// The columns are the message, the `what` of the order, the clause that holds it and what is left
// to answer, empty where nothing is. A full stop stays with its clause, while a comma or a linking
// "and" between two clauses is cut off. In "cuánto peso … llegar a 72, hoy 73,9" the value "peso
// 73,9 kg" shares its only long word with the question, so the figure decides: 73,9 stands in "hoy
// 73,9", and that clause is the one logged.
test.each([
  [
    'Remind me at 6 to call mum. Also, how long do I roast a 2 kilo chicken?',
    'call mum',
    'Remind me at 6 to call mum.',
    'how long do I roast a 2 kilo chicken?',
  ],
  [
    'Wake me in 20 minutes and what is the capital of Peru?',
    'wake up',
    'Wake me in 20 minutes',
    'what is the capital of Peru?',
  ],
  [
    'How long do I boil potatoes? and remind me at 7 to put them on',
    'put them on',
    'remind me at 7 to put them on',
    'How long do I boil potatoes?',
  ],
  [
    'can you put flour on the list and also whats 30% of 85?',
    'flour',
    'can you put flour on the list',
    'whats 30% of 85?',
  ],
  [
    'Set a timer for 10 minutes and tell me what 15% of 80 is',
    'timer',
    'Set a timer for 10 minutes',
    'tell me what 15% of 80 is',
  ],
  [
    'Metti il latte sulla lista e dimmi come si dice grazie in tedesco',
    'latte',
    'Metti il latte sulla lista',
    'dimmi come si dice grazie in tedesco',
  ],
  [
    'put milk and eggs on the shopping list, remind me at 5 to go shopping and tell me how long eggs keep',
    'go shopping',
    'put milk and eggs on the shopping list, remind me at 5 to go shopping',
    'tell me how long eggs keep',
  ],
  [
    '78530 on the clock now so how far did I drive',
    'odometer at 78530 km',
    '78530 on the clock now',
    'how far did I drive',
  ],
  [
    'ricordami che alle tre e mezza viene il tecnico e devo essere a casa',
    'viene il tecnico, essere a casa',
    'ricordami che alle tre e mezza viene il tecnico e devo essere a casa',
    '',
  ],
  ['put milk on the list so does Ann', 'milk', 'put milk on the list so does Ann', ''],
  [
    'cuánto peso tengo que perder para llegar a 72, hoy 73,9',
    'peso 73,9 kg',
    'hoy 73,9',
    'cuánto peso tengo que perder para llegar a 72',
  ],
  [
    'how much do i have to lose to get to 72, today 73.9',
    'weight 73.9 kg',
    'today 73.9',
    'how much do i have to lose to get to 72',
  ],
  ['how much did i spend on friday, 12 march', 'spent', 'how much did i spend on friday, 12 march', ''],
  ['mejor a las 9, q no tengo clase', '9:00', 'mejor a las 9, q no tengo clase', ''],
  ['leche a la compra, q hago de cena', 'leche', 'leche a la compra', 'q hago de cena'],
  ['draw a cat and then tell me a joke', 'a cat', 'draw a cat', 'tell me a joke'],
  ["pris avec le café, c'est grave ?", 'tablet', 'pris avec le café', "c'est grave ?"],
  ['presa due volte, è pericoloso?', 'tablet', 'presa due volte', 'è pericoloso?'],
  ['took it with coffee, is it bad?', 'tablet', 'took it with coffee', 'is it bad?'],
  ["ajoute du lait, c'est ça ?", 'lait', 'ajoute du lait', ''],
  ['Milch hab ich. Hat alles zusammen 13,45 gekostet', 'Milch', 'Milch hab ich. Hat alles zusammen 13,45 gekostet', ''],
  ['still on hold with the bank, ask me again in 15', 'bank', 'still on hold with the bank, ask me again in 15', ''],
  ['Milch hab ich. Hat das 13,45 gekostet?', 'Milch', 'Milch hab ich.', 'Hat das 13,45 gekostet?'],
  ['Was hab ich morgen, und wann muss ich los?', 'tomorrow', 'Was hab ich morgen', 'wann muss ich los?'],
  ['Auf die Liste: Brot und was gegen Schnupfen', 'Brot', 'Auf die Liste: Brot und was gegen Schnupfen', ''],
  ['Setz Brot auf die Liste und was hilft gegen Husten', 'Brot', 'Setz Brot auf die Liste', 'was hilft gegen Husten'],
  ['Zeichne eine Katze und erzähl mir einen Witz', 'a cat', 'Zeichne eine Katze', 'erzähl mir einen Witz'],
  ['dibuja un gato y cuéntame un chiste', 'a cat', 'dibuja un gato', 'cuéntame un chiste'],
  ['Draw a cat and tell me the capital of Peru', 'a cat', 'Draw a cat', 'tell me the capital of Peru'],
  ['dessine un chat et donne-moi la capitale du Pérou', 'chat', 'dessine un chat', 'donne-moi la capitale du Pérou'],
  ['画一只猫，告诉我秘鲁的首都', '一只猫', '画一只猫', '告诉我秘鲁的首都'],
  ['add milk and translate good morning into French', 'milk', 'add milk', 'translate good morning into French'],
  ['draw a cat and write me a poem about it', 'a cat', 'draw a cat', 'write me a poem about it'],
  ['Wake me at 7 and tell me a joke', 'wake up', 'Wake me at 7 and tell me a joke', ''],
  ['Wake me at 7 and tell me how the weather is', 'wake up', 'Wake me at 7 and tell me how the weather is', ''],
  ['schau auf choir.example nach, wer am Sonntag singt', 'choir.example', 'schau auf choir.example nach', ''],
  ['open choir.example, and what is 30% of 85', 'choir.example', 'open choir.example', 'what is 30% of 85'],
  [
    'draw a poster and write a big SALE at the top',
    'a poster with a big SALE at the top',
    'draw a poster, write a big SALE at the top',
    '',
  ],
  [
    'Remind me at 6 to write Tom and explain the delay',
    'write Tom and explain the delay',
    'Remind me at 6 to write Tom, explain the delay',
    '',
  ],
  [
    'Remind me at 6 to write Tom and translate good morning into French',
    'write Tom',
    'Remind me at 6 to write Tom',
    'translate good morning into French',
  ],
  ['add milk, eggs and bread to my list', 'milk, eggs, bread', 'add milk, eggs and bread to my list', ''],
  ['Erinner mich um 6 an die Wäsche, ja?', 'Wäsche', 'Erinner mich um 6 an die Wäsche, ja?', ''],
  [
    'I want to run 5k by summer, can we make that a goal?',
    'run 5k by summer',
    'I want to run 5k by summer, can we make that a goal?',
    '',
  ],
  [
    'put honey on the list. can we take it on a plane?',
    'honey',
    'put honey on the list.',
    'can we take it on a plane?',
  ],
  ['Le gocce alle 8 e alle 20. me lo ricordi?', 'gocce', 'Le gocce alle 8 e alle 20. me lo ricordi?', ''],
  ['Could the title be a bit shorter?', 'shorter title', 'Could the title be a bit shorter?', ''],
])('of “%s” the order “%s” stands in “%s”, and “%s” is asked beside it', (message, what, clause, beside) => {
  // An asked clause still counts as part of the order if more than half of its words of three or
  // more characters are in `what`. "write a big SALE at the top" has five such words, and "a
  // poster with a big SALE at the top" holds four of them, so it stays with the poster. clauseOf
  // joins the clauses it keeps with ", ", which is why "and" has become a comma in that row's
  // expected text.
  const found = clauseOf({ what }, message)
  // askedBeside drops each clause contained in `found`, so a clause taken too widely would swallow
  // the question. It also drops a mere nod: "c'est ça ?" has 10 characters, within the limit of
  // 12, and no word that asks more. "is it bad?" is as short but is kept for its content. "wer am
  // Sonntag singt" goes as well, because it follows a site directly after a comma and has no
  // question mark, so that site answers it.
  expect([found, askedBeside(message, [found])]).toEqual([clause, beside])
})

// The second half only shapes what is being made, so it must not be answered on its own. A clause
// that begins with a verb of making stands apart only if something like "me" or "some" comes next:
// "write me a poem about it" is asked beside the drawing, and "write Happy Birthday underneath"
// belongs to it.
test.each([
  ['draw a cat and a dog', 'a cat and a dog'],
  ['draw a cat and make it blue', 'a cat'],
  ['draw a cat and write Happy Birthday underneath', 'a cat'],
  ['draw a cat and give me the picture', 'a cat'],
  ['zeichne eine Katze und schreib "Alles Gute" drunter', 'Katze'],
  ['make a note of it and translate it', 'note'],
])('“%s” is all of one picture, note or file', (message, what) => {
  // The message has to come back with its "and" intact. Clauses that were split and joined again
  // would have a comma there.
  const found = clauseOf({ what }, message)
  expect([found, askedBeside(message, [found])]).toEqual([message, ''])
})

// A clause that merely names the site, without being an order or saying "open", tells where the
// question is to be looked up. clauseOf then returns the whole message, so that the question isn't
// parted from its site. "Open basen.example" is an order of its own, and the sum beside it is left
// out.
test.each([
  ['Ile kosztuje bilet? To jest na basen.example', 'Ile kosztuje bilet? To jest na basen.example'],
  ['Hvad koster det? Jeg mener basen.example', 'Hvad koster det? Jeg mener basen.example'],
  ['Open basen.example, and what is 30% of 85?', 'Open basen.example'],
])('of “%s” a site is ordered with “%s”', (message, clause) => {
  expect(clauseOf({ site: 'basen.example' }, message)).toBe(clause)
})

// An answer needs more than one clause and exactly one candidate, and that one must ask something
// beside the rest. "Bronwen" is named nowhere, so the only clause that asks is taken. "Leeds" is
// named by the statement, which leaves the coat question to be answered separately. For "all",
// both clauses may ask, and null is the result rather than a guess between them.
test.each([
  [
    "he's been dizzy since sunday so I want to ring that nurse, what was her number?",
    'Bronwen',
    'what was her number?',
  ],
  ['me duele la muela, ¿cuándo es la cita?', 'dentista', '¿cuándo es la cita?'],
  // The other part is what was looked up.
  ["I'm off to Leeds tomorrow, will I need a coat?", 'Leeds', null],
  ['what have I got tomorrow, and when do I have to leave?', 'tomorrow', null],
  ['what have I got tomorrow, and when do I have to leave?', 'all', null],
  ['what was her number?', 'Bronwen', null],
])('of “%s”, a look-up of “%s” answers “%s”', (message, what, question) =>
  expect(questionFor({ what }, message)).toBe(question),
)

// An order, and beside it a question or something to be told at once, in either order.
const withAsked: readonly [message: string, ordered: string, asked: string][] = [
  [
    'Remind me at 6 to call Ann and tell me the capital of Peru',
    'Remind me at 6 to call Ann',
    'tell me the capital of Peru',
  ],
  [
    'Erinnere mich um 6 daran, Ann anzurufen, und sag mir die Hauptstadt von Peru',
    'Erinnere mich um 6 daran, Ann anzurufen',
    'sag mir die Hauptstadt von Peru',
  ],
  [
    'Recuérdame a las 6 llamar a Ana y dime la capital de Perú',
    'Recuérdame a las 6 llamar a Ana',
    'dime la capital de Perú',
  ],
  [
    "Rappelle-moi à 18h d'appeler Anne et dis-moi la capitale du Pérou",
    "Rappelle-moi à 18h d'appeler Anne",
    'dis-moi la capitale du Pérou',
  ],
  [
    'Ricordami alle 6 di chiamare Anna e dimmi la capitale del Perù',
    'Ricordami alle 6 di chiamare Anna',
    'dimmi la capitale del Perù',
  ],
  [
    'Me lembra às 6 de ligar para a Ana e me diz a capital do Peru',
    'Me lembra às 6 de ligar para a Ana',
    'me diz a capital do Peru',
  ],
  ['六点提醒我给安娜打电话，告诉我秘鲁的首都', '六点提醒我给安娜打电话', '告诉我秘鲁的首都'],
  [
    "What's the capital of Peru? And remind me at 6 to call Ann",
    'remind me at 6 to call Ann',
    "What's the capital of Peru?",
  ],
  [
    'Was ist die Hauptstadt von Peru? Und erinnere mich um 6 an den Anruf',
    'erinnere mich um 6 an den Anruf',
    'Was ist die Hauptstadt von Peru?',
  ],
  [
    '¿Cuál es la capital de Perú? Y recuérdame a las 6 llamar a Ana',
    'recuérdame a las 6 llamar a Ana',
    '¿Cuál es la capital de Perú?',
  ],
  [
    "Quelle est la capitale du Pérou ? Et rappelle-moi à 18h d'appeler Anne",
    "rappelle-moi à 18h d'appeler Anne",
    'Quelle est la capitale du Pérou ?',
  ],
  [
    'Qual è la capitale del Perù? E ricordami alle 6 di chiamare Anna',
    'ricordami alle 6 di chiamare Anna',
    'Qual è la capitale del Perù?',
  ],
  [
    'Qual é a capital do Peru? E me lembra às 6 de ligar para a Ana',
    'me lembra às 6 de ligar para a Ana',
    'Qual é a capital do Peru?',
  ],
  ['秘鲁的首都是哪里？六点提醒我给安娜打电话', '六点提醒我给安娜打电话', '秘鲁的首都是哪里？'],
  [
    'Tell me the capital of Peru and remind me at 6 to call Ann',
    'remind me at 6 to call Ann',
    'Tell me the capital of Peru',
  ],
  [
    'Remind me every Monday to open the window and tell me the capital of Peru',
    'Remind me every Monday to open the window',
    'tell me the capital of Peru',
  ],
  [
    'Remind me tomorrow to mail Ben, and explain to me how tides work',
    'Remind me tomorrow to mail Ben',
    'explain to me how tides work',
  ],
  [
    'Add milk to my shopping list and tell me the capital of Peru',
    'Add milk to my shopping list',
    'tell me the capital of Peru',
  ],
  [
    'Put milk for tomorrow on the list and give me a recipe for pancakes',
    'Put milk for tomorrow on the list',
    'give me a recipe for pancakes',
  ],
  [
    'Setz Milch auf die Einkaufsliste und nenn mir die Hauptstadt von Peru',
    'Setz Milch auf die Einkaufsliste',
    'nenn mir die Hauptstadt von Peru',
  ],
  [
    'Set a timer for 10 minutes and tell me the capital of Peru',
    'Set a timer for 10 minutes',
    'tell me the capital of Peru',
  ],
  [
    'Remind me at 6 to call Ann and also, who painted the Mona Lisa?',
    'Remind me at 6 to call Ann',
    'who painted the Mona Lisa?',
  ],
  [
    'Remind me at 6 to call Ann, oh and what is the capital of Peru',
    'Remind me at 6 to call Ann',
    'what is the capital of Peru',
  ],
  [
    'Erinnere mich um 6 an Ann, übrigens, wer hat die Mona Lisa gemalt?',
    'Erinnere mich um 6 an Ann',
    'wer hat die Mona Lisa gemalt?',
  ],
  ['Note that the vet has moved and tell me why cats purr', 'Note that the vet has moved', 'tell me why cats purr'],
]

// What is to be told is a part of the reminder, or of another order.
const whole: readonly string[] = [
  'Remind me to call Ann and tell her about Peru',
  'Remind me at 6 to call Ann and tell her the capital of Peru',
  'Remind me at 6 to call Ann and ask her what she needs',
  'Remind me at 6 to write Tom and explain the delay',
  'Remind me tomorrow to read the contract and summarise it',
  'Erinnere mich um 6 daran, Ann anzurufen und ihr von Peru zu erzählen',
  'Erinnere mich morgen daran, Tom zu schreiben und die Verspätung zu erklären',
  'Recuérdame a las 6 llamar a Ana y contarle lo de Perú',
  "Rappelle-moi à 18h d'appeler Anne et de lui parler du Pérou",
  'Ricordami alle 6 di chiamare Anna e di parlarle del Perù',
  'Me lembra às 6 de ligar para a Ana e contar sobre o Peru',
  '六点提醒我给安娜打电话并告诉她秘鲁的事',
  'Wake me at 7 and tell me a joke',
  'Wake me at 7 and tell me the weather',
  'Every morning at 7 tell me the weather and give me a joke',
  'Read my mails and tell me who is coming',
  'Open choir.example and tell me who sings on Sunday',
  'Add rice and beans to my list',
  'Track the parcel from Ann, should come on Friday',
  'Remind me of the party, is on Friday at 8',
]

// Without values to compare, inTwo asks for more than clauseOf does: the clause must be a
// question, or address the user within its first three words. "explain to me how tides work"
// passes by "explain to me", while "explain the delay" has no such word and stays in the reminder.
test.each(withAsked)('“%s” orders “%s”, and “%s” is answered', (message, ordered, asked) => {
  // Ordered clauses would be joined by ", " and asked ones by a space, each in the order of the
  // message, whichever kind comes first.
  expect(inTwo(message)).toEqual({ ordered, asked })
})

// Null comes back as soon as either side is empty, so a caller never gets half a split. The same
// words can fall either way: "tell me a joke" belongs to the alarm in "Wake me at 7", but beside a
// drawing it is asked at once, as the first table has it.
test.each(whole)('“%s” is one wish', (message) => expect(inTwo(message)).toBeNull())

// Deciding on one clause makes tellsBeside ask for the clauses of the whole message again. With 80
// clauses in a message, any work that is repeated for each of them multiplies quickly.
test('a long list of orders, as people paste it, is read in no time', () => {
  // Runs on through all lists, the first holding pumps 1 to 80 and the second 81 to 160, so that
  // no sentence is met twice and a remembered reading of an earlier one can't hide the cost.
  let count = 0
  const list = () =>
    Array.from({ length: 80 }, () => {
      count += 1
      return `Explain how pump ${count} works.`
    }).join(' ')
  // The lists are built inside the callback, so each call of it gets new text: four messages with
  // 320 sentences in all.
  expectLittleWork(() => [list(), list(), list(), list()].map(inTwo))
})

// Two ways lead to true. Either a phrase forbids running, or the message opens by holding back and
// no clause of it then orders a run. Questions about what a command would do are therefore to be
// answered without trying it.
test.each([
  ...["Don't run ls -la yet, just tell me what it does", 'Hold on, do not run anything. What does `rm -rf build` do?'],
  ...[
    'Explain ls -la without running it',
    'Not yet. What would it delete?',
    'Erklär mir den Befehl, ohne ihn auszuführen',
  ],
  ...[
    'Führ nichts aus, was macht ls?',
    'explícame esto sin ejecutarlo',
    "N'exécute rien, dis-moi juste",
    '不要运行，解释一下',
  ],
])('“%s” wants nothing run', (text) => expect(refusesToRun(text)).toBe(true))

// The word for running is not enough, nor is a "don't" before it: tests that don't run are a
// complaint, and running out of memory has nothing to do with a command. Behind an opening "Wait",
// a clause that orders a run still wins.
test.each([
  ...[
    "my tests don't run, can you check?",
    'Wait, run it again with -l',
    'Wait for the server to start, then run the tests',
  ],
  ...['which scripts don’t run?', 'without running out of memory, how do I sort 10 GB?', 'does it run on linux?'],
])('“%s” may need a command', (text) => expect(refusesToRun(text)).toBe(false))

// `done` is the order as text, either bare words or fields parted by "|", and only its word stems
// count. "oat milk" takes up the first part of its message and nothing of "i cant have dairy
// anymore", which is therefore told. Thanks weigh nothing, and "my pills" is already in the order,
// so those rows tell nothing. The result is trimmed because a part begins right behind the comma
// and keeps its space.
test.each([
  ['put oat milk on the list, i cant have dairy anymore', 'oat milk', 'i cant have dairy anymore'],
  ['oat milk on my list because im lactose intolerant', 'oat milk', 'because im lactose intolerant'],
  ['pack Milch auf die Liste, ich vertrag keine Laktose mehr', 'Milch', 'ich vertrag keine Laktose mehr'],
  ['remind me to call my sister on Sunday, she moved to Denver', 'Sunday | call my sister', 'she moved to Denver'],
  ['añade tofu a la lista, ahora soy vegana', 'tofu', 'ahora soy vegana'],
  ['put milk, my pills and eggs on my list, thanks', 'list | groceries | add | milk; my pills; eggs', ''],
  ['erinner mich morgen um 8 an meine Tabletten', 'morgen 8 | meine Tabletten', ''],
  ['move my dentist to Friday, thx', 'dentist | Friday', ''],
])('“%s” tells, beside its order: “%s”', (text, done, told) => expect(toldBeside(text, [done]).trim()).toBe(told))

/**
 * The first line holds the column names and is skipped. Trimming comes first, since a line break
 * at the end would otherwise make one more row without a message. The cast checks nothing, so each
 * row needs both of its tabs.
 */
const besides = table
  .trim()
  .split('\n')
  .slice(1)
  .map((line) => line.split('\t') as [beside: string, message: string, order: string])

/** The order as a model gives it, and as words alone have read it: then it holds all that stands beside it. */
const ordersOf = (message: string, order: string): string[][] => {
  // Only what the words settle for sure is used as a second reading.
  const { sure } = read(message)
  // Each inner array is one complete set of orders for toldBeside. A message gives one or two of
  // them, and can thus fail twice.
  return [[order], ...(sure.length > 0 ? [deedsOf(sure).map(({ block }) => block!)] : [])]
}

test('what is told beside an order is heard in any language, and an order alone costs nothing', () => {
  // Right answers give an empty array, which flatMap drops, so `wrong` ends up with one line for
  // each failure.
  const wrong = besides.flatMap(([beside, message, order]) =>
    ordersOf(message, order).flatMap((done) => {
      const told = toldBeside(message, done)
      // Only the label "tells" expects some text, and any other label expects none. Which words
      // were told is not compared here, so a wrong part would still pass; the exact wording is
      // checked by the rows above.
      return (told !== '') === (beside === 'tells') ? [] : `${message} → ${told || 'nothing'}`
    }),
  )
  // toldBeside weighs words and knows no grammar, and up to three misses over the whole table are
  // accepted. The joined list is shown on failure, so that a change in the count can be traced to
  // its messages.
  expect(wrong.length, wrong.join('\n')).toBeLessThanOrEqual(3)
})

// "Tell me" with "again" and a time asks to be reminded, so tellsBeside turns it down before it
// looks at anything else in the clause. Without that, the same words would set the reminder and be
// answered as a question, too.
test('“tell me again in an hour” wants no answer beside the reminder', () => {
  // Neither "call the plumber" nor "in 60 minutes" is worded like that in the messages, as when a
  // model has put the order in its own words. The result has to be empty all the same, also where
  // two languages are mixed.
  for (const message of ['il répond pas, tell me again dans 1h', 'no answer, tell me again in an hour'])
    expect(askedBeside(message, [clauseOf({ time: 'in 60 minutes', what: 'call the plumber' }, message)])).toBe('')
})
