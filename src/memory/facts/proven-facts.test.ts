/*
 * Feeds provenIn made-up model answers and checks which facts survive, in whose wording, and which
 * known facts they replace. Each case passes through one helper, which writes the answer as JSON
 * and reduces the result to pairs of kept text and replaced texts. The mocked isCapable says false
 * unless a test switches it, so the strict handling of small models is what runs. Many tables have
 * a counterpart with nearly the same words and the opposite outcome, so a looser rule that mends
 * one tends to break the other.
 */
import { expect, test, vi } from 'vitest'
import type { Known } from '#memory/facts/all-known'
import { provenIn } from '#memory/facts/proven-facts'
import { isCapable } from '#models/is-set-up'

vi.mock('#models/is-set-up', () => ({ isCapable: vi.fn(() => false) }))

/**
 * Numbers in `replaces` count from 1, as provenIn compares them with place + 1. The list is sent
 * even when empty, so provenIn takes the model for one that names replacements and leaves its rule
 * for jobs out. `said` becomes the "USER:" line that toldIn reads. The result is undefined only
 * where provenIn finds no list, while an empty array means that the item was turned down.
 */
const learnt = (
  message: string,
  fact: string,
  quote: string,
  known: string[] = [],
  replaces: number[] = [],
  said = '',
) =>
  provenIn(
    JSON.stringify([{ fact, quote, replaces }]),
    message,
    known.map((text) => ({ text, hide: () => () => {} }) as unknown as Known),
    false,
    said && `USER: ${said}\nASSISTANT: Nice!`,
  )?.map((one) => [one.fact, one.replaced.map(({ text }) => text)])

// Each quote does stand in its message, so the proof by quote passes. What has to stop these facts
// is whom the words around the quote are about.
test.each([
  ["my mate Dave can't eat gluten, what could I bake?", 'The user cannot eat gluten', "can't eat gluten"],
  ["What could I bake for Dave, who can't eat gluten?", 'The user cannot eat gluten', "can't eat gluten"],
  ['Dave is allergic to nuts', 'The user is allergic to nuts', 'allergic to nuts'],
  ['mia moglie è celiaca', "L'utente è celiaco", 'è celiaca'],
  ['mon beau-frère est végétarien', "L'utilisateur est végétarien", 'est végétarien'],
  ['mein Kumpel hat eine Katzenallergie', 'Der Nutzer hat eine Katzenallergie', 'hat eine Katzenallergie'],
  ['mi nieto vive en Lugo', 'El usuario vive en Lugo', 'vive en Lugo'],
  ["my brother's birthday is on 3 May", "The user's birthday is on 3 May", 'birthday is on 3 May'],
])('“%s” tells nothing of the user’s own: “%s”', (message, fact, quote) => {
  // Only the model's sentence is ruled out. The same news may still be kept in the words of the
  // message, where it names the right person.
  expect(learnt(message, fact, quote)?.flat()).not.toContain(fact)
})

// The quote "in Bremen" names nobody, so the kept text has to reach back to Mila, but not as far
// as the "Nein," or the colon.
test.each([
  ['Nein, Mila wohnt jetzt in Bremen', 'Mila wohnt jetzt in Bremen'],
  [': meine Schwester heißt Mila und wohnt in Bremen', 'meine Schwester heißt Mila und wohnt in Bremen'],
])('“%s” is kept without what stands before it', (message, kept) => {
  expect(learnt(message, 'Der Nutzer wohnt in Bremen', 'in Bremen')).toEqual([[kept, []]])
})

test('of all that is dictated in one breath only what tells it is kept, and in a capable model’s own words', () => {
  const quote = "she's upped the amlodipine to ten milligrams"
  const message = `been it's only a virus but my blood pressure was a hundred and fifty over ninety so ${quote} remind me of that every morning at eight`
  const fact = 'The user takes 10 mg of amlodipine'
  expect(learnt(message, fact, quote)).toEqual([[quote, []]])
  // This answers one call only. With nothing known, provenIn asks just once, to decide whether the
  // fact counts as the user's own, and later tests get false again.
  vi.mocked(isCapable).mockReturnValueOnce(true)
  expect(learnt(message, fact, quote)).toEqual([[fact, []]])
})

// "The 21st" would mean another day when read next month, so the full date is added. A date with
// its month and a weekday that recurs stay as they were said.
test.each([
  ['our flight to Lisbon is on the 21st', 'our flight to Lisbon is on the 21st (2027-05-21)'],
  ['our flight to Lisbon is on 21 June', 'our flight to Lisbon is on 21 June'],
  ['our flight to Lisbon is every Monday', 'our flight to Lisbon is every Monday'],
])('“%s” is kept with the date that it means now', (message, kept) => {
  // The date is fixed at 6 May 2027, which makes "the 21st" 2027-05-21. Timers other than Date
  // stay real.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2027-05-06T12:00:00Z') })
  expect(learnt(message, 'The user flies to Lisbon', message)).toEqual([[kept, []]])
  vi.useRealTimers()
})

test.each([
  ['I wish I had a dog', 'The user has a dog', 'I had a dog'],
  ['Wenn ich noch einen Elternabend habe, wandere ich aus', 'Der Nutzer wandert aus', 'wandere ich aus'],
])('“%s” is no fact at all', (message, fact, quote) => {
  expect(learnt(message, fact, quote)).toEqual([])
})

// The model's wording is kept here. Some quotes leave out the subject ("are vegan"), and in "Sono
// celiaco" only the verb shows it. Naming Eva doesn't make the debt hers.
test.each([
  ["I can't eat gluten", 'The user cannot eat gluten', "can't eat gluten"],
  ['My wife and I are vegan', 'The user is vegan', 'are vegan'],
  ['Ich bin Vegetarier', 'Der Nutzer ist Vegetarier', 'bin Vegetarier'],
  ['Sono celiaco', "L'utente è celiaco", 'Sono celiaco'],
  ["j'ai deux chats", "L'utilisateur a deux chats", 'deux chats'],
  ['Eva ha pagado la luz, o sea que le debo 23', 'El usuario le debe 23 a Eva', 'le debo 23'],
  ['Ya le he pagado a Eva lo suyo', 'El usuario ha pagado a Eva', 'le he pagado a Eva'],
  ['我对花生过敏', '用户对花生过敏', '对花生过敏'],
  ['my birthday is on 3 May', "The user's birthday is on 3 May", 'birthday is on 3 May'],
])('“%s” is the user’s own', (message, fact, quote) => {
  expect(learnt(message, fact, quote)).toEqual([[fact, []]])
})

// No "I" stands in the clause that is quoted. The writer is understood from an earlier clause, as
// in "Ich bin der Jonas, wohne in Kiel", or from there being nobody else, as in "Moved to Leeds
// last week".
test.each([
  ["hey, I'm Marta, just moved to Gdansk for a new job at a bakery", 'The user lives in Gdansk', 'moved to Gdansk'],
  [
    "hey, I'm Marta, just moved to Gdansk for a new job at a bakery",
    'The user works at a bakery',
    'new job at a bakery',
  ],
  ['Ich bin der Jonas, wohne in Kiel und hab zwei Katzen', 'Der Nutzer wohnt in Kiel', 'wohne in Kiel'],
  ['Ich bin der Jonas, wohne in Kiel und hab zwei Katzen', 'Der Nutzer hat zwei Katzen', 'hab zwei Katzen'],
  ["I'm a nurse, live in Leeds, got two kids", 'The user lives in Leeds', 'live in Leeds'],
  ["I'm a nurse, live in Leeds, got two kids", 'The user has two kids', 'got two kids'],
  ['allergic to penicillin btw', 'The user is allergic to penicillin', 'allergic to penicillin'],
  ['Moved to Leeds last week', 'The user lives in Leeds', 'Moved to Leeds'],
  [
    'every evening at 9 my iron tablet. running a cafe with no iron in you is no joke',
    'The user runs a café',
    'running a cafe',
  ],
  ['put oat milk on the list, gave up dairy', 'The user has given up dairy', 'gave up dairy'],
  ['um 7 an die tabletten denken, als lehrerin vergisst man alles', 'Die Nutzerin ist Lehrerin', 'als lehrerin'],
  ['ah, da ieri mangio di nuovo il pesce', "L'utente mangia il pesce", 'mangio di nuovo il pesce'],
])('“%s” tells of its writer: “%s”', (message, fact, quote) => {
  expect(learnt(message, fact, quote)).toEqual([[fact, []]])
})

test.each([
  ['My sister Ida is a nurse, lives in Porto', 'The user lives in Porto', 'lives in Porto'],
  ['Dave called, allergic to nuts now', 'The user is allergic to nuts', 'allergic to nuts'],
  ['Mein Bruder ist da, verträgt keine Milch', 'Der Nutzer verträgt keine Milch', 'verträgt keine Milch'],
  ['I have a friend who skis, allergic to nuts too', 'The user is allergic to nuts', 'allergic to nuts'],
  ['She moved out, lives in Rome', 'The user lives in Rome', 'lives in Rome'],
  ['my landlord runs a bakery', 'The user runs a bakery', 'runs a bakery'],
  ['my knees are fine, my landlord has bad knees', 'The user has bad knees', 'has bad knees'],
])('“%s” goes on about somebody else', (message, fact, quote) => {
  expect(learnt(message, fact, quote)?.flat()).not.toContain(fact)
})

// No numbers are given, so the known fact can't go by the model's word. It goes because both
// sentences fill something that a person has one of, such as a home or an age, even across two
// languages.
test.each([
  ["L'utilisateur habite à Paris", "L'utilisateur habite à Lyon", "j'habite à Lyon maintenant"],
  ["L'utente abita a Roma", "L'utente abita a Milano", 'adesso abito a Milano'],
  ['O usuário mora em Lisboa', 'O usuário mora no Porto', 'agora moro no Porto'],
  ["L'utilisateur a 30 ans", "L'utilisateur a 31 ans", "j'ai 31 ans depuis hier"],
  ['The user lives in Paris', 'J’habite à Lyon', 'J’habite à Lyon'],
  ['The user lives in Paris', 'L’utilisatrice habite à Lyon', 'J’habite à Lyon'],
  ['I live in Paris', 'Vivo en Sevilla', 'Vivo en Sevilla'],
])('“%s” ends with “%s”, also where a model forgets to say so', (known, fact, message) => {
  expect(learnt(message, fact, message, [known])).toEqual([[fact, [known]]])
})

// A town alone proves no home. York counts only if the message opens by taking something back and
// the user's message before it told of a home. The third row lacks the first condition, the fourth
// the second.
test.each([
  ['I live in Leeds now', 'oh no, only from March, still in York', ['The user lives in York']],
  ['Ich wohn jetzt in Leipzig', 'ah nee, noch in York', ['The user lives in York']],
  ['I live in Leeds now', 'Book a train to York', undefined],
  ['What could I see in Leeds?', 'no, something in York', undefined],
])('after “%s”, “%s” tells %o', (before, message, facts) => {
  const known = ['The user lives in Leeds']
  const found = learnt(message, 'The user lives in York', 'York', known, [1], before)
  // Only the fact is compared, without what it replaces. An empty list gives undefined here.
  expect(found?.[0]?.slice(0, 1)).toEqual(facts)
})

test('what is told behind an order is kept without it', () => {
  const message = 'can you remind me to check in for the flight, it is on 3 May'
  const found = learnt(message, 'The user flies home on 3 May', 'it is on 3 May')
  expect(found).toEqual([['it is on 3 May', []]])
})

test('a plain correction replaces what was known', () => {
  const home = ['The user lives in Leeds']
  // "Leeds" occurs in the message and in the known fact that number 1 points to, which makes this
  // a correction although no word of living somewhere is said.
  expect(learnt('sorry not Leeds, Bradford', 'The user lives in Bradford', 'Bradford', home, [1])).toEqual([
    ['The user lives in Bradford', home],
  ])
  // Fact, number and known home are the same as above, but the message doesn't touch Leeds. The
  // model's number alone proves nothing.
  expect(learnt('Book a train to Bradford', 'The user lives in Bradford', 'Bradford', home, [1])).toEqual([])
})

// An empty fact only asks to forget. "She gave it back" shares no word with the debt, so the
// message before it is read along, and that one names Sue. If nothing is ended, the item has
// neither fact nor replacement and is dropped.
test.each([
  ['she gave it back', true],
  ["she's lovely", false],
])('after “5 of that was for Sue”, “%s” ends that she owes it: %s', (message, isEnded) => {
  const known = ['Sue owes the user 5 pounds']
  expect(learnt(message, '', message, known, [1], '5 of that was for Sue')).toEqual(isEnded ? [['', known]] : [])
})

test.each([
  ['The user lives in Paris', 'Användaren bor i Lund', 'Jag bor i Lund'],
  ['Der Nutzer wohnt in Köln', 'Użytkownik mieszka w Krakowie', 'Mieszkam w Krakowie'],
  ['The user lives in Paris', 'ユーザーは京都に住んでいる', '京都に住んでいます'],
])('“%s” ends with “%s”, told in another language', (known, fact, message) => {
  expect(learnt(message, fact, message, [known], [1])).toEqual([[fact, [known]]])
  // Without the number nothing shows that the old home is over, so both stay.
  expect(learnt(message, fact, message, [known])).toEqual([[fact, []]])
})

test.each([
  ['Der Nutzer hat viel Stress bei der Arbeit', 'kein Stress', false],
  ['Der Nutzer hat viel Stress bei der Arbeit', 'kein Stress, ich komm eh später, alles gut', false],
  ["The user can't eat peanuts", 'haha no peanuts for me either', false],
  ["The user can't eat peanuts", "I can't eat peanuts either", false],
  ['The user drinks oat milk', "don't forget the milk", false],
  ['The user drinks oat milk', 'I always forget the milk', false],
  ["The user's sister lives in Leeds", "no way, I'd never live in Leeds", false],
  ['The user eats meat', 'I never eat meat', true],
  ['The user lives in Bristol', "I don't live in Bristol", true],
  ['El usuario vive en Lugo', 'no vivo en Lugo', true],
  ["The user can't eat peanuts", 'the peanuts were never a problem. so forget that one', true],
  ["The user can't eat peanuts", 'no problem with peanuts any more', true],
  ['Der Nutzer mag keine Nüsse', 'das mit den Nüssen stimmt nicht mehr', true],
  ['The user is allergic to nuts', "I'm not allergic to nuts", true],
])('that “%s” is ended by “%s”: %s', (known, message, isEnded) => {
  expect(learnt(message, '', message.split(',')[0]!, [known], [1])).toEqual(isEnded ? [['', [known]]] : [])
})

// Number 1 is given in each row, so the model always wants the old fact gone. With "no eggs for
// Leo" his nuts stay forbidden, as both facts refuse something and nuts aren't mentioned. "Not
// nuts, eggs for Leo" names what was known, so that goes.
test.each([
  ['Matteo è intollerante al lattosio', 'Matteo non mangia funghi', 'Niente funghi per Matteo', true],
  ['Matteo is a vegetarian', "Matteo can't have mushrooms", 'no mushrooms for Matteo', true],
  ['Matteo likes mushrooms', "Matteo doesn't like mushrooms", "Matteo doesn't like mushrooms", false],
  ['Mila verträgt keine Milch', 'Jonas verträgt keine Erdbeeren', 'Jonas verträgt keine Erdbeeren', true],
  ['Opa Karl hat am 3. Juni Geburtstag', 'Oma Gerda hat am 9. August Geburtstag', 'Oma Gerda am 9. August', true],
  ['La profe de Nico se llama Marisa', 'La profe de Vega se llama Carmen', 'la de Vega se llama Carmen', true],
  ['Hugo ne mange pas de gluten', 'Hugo ne mange pas de lactose', 'pas de lactose pour Hugo non plus', true],
  ["Leo can't have nuts", "Leo can't have eggs", 'no eggs for Leo', true],
  ['Lo zio Aldo vive a Lecce', 'La zia Pina vive a Bari', 'la zia Pina a Bari', true],
  ['O Caio não come ovo', 'O Caio não bebe leite', 'nada de leite para o Caio', true],
  ['La profe de Nico se llama Marisa', 'La profe de Nico se llama Julia', 'Nico tiene a Julia de profe', false],
  ["Leo can't have nuts", "Leo can't have eggs", 'sorry, eggs for Leo', false],
  ["Leo can't have nuts", "Leo can't have eggs", 'not nuts, eggs for Leo', false],
  ['Mila lives in Porto', 'Mila lives in Bremen', 'she lives in Bremen', false],
  [
    'Marcel eats no pork and hates coriander',
    'Marcel likes coriander, but eats no pork',
    'he likes coriander after all',
    false,
  ],
  [
    'Marcel nie je wieprzowiny i nie znosi kolendry',
    'Marcel likes coriander, but eats no pork',
    'jednak kolendre lubi',
    false,
  ],
  ['Ann is allergic to nuts', "Ann isn't allergic to nuts", "turns out Ann isn't allergic to nuts", false],
  ['Ann is allergic to nuts', 'Ann likes nut cake', 'Ann had a nut cake and liked it', true],
  ['Ann is allergic to nuts and milk', "Ann can't have nuts", 'no nuts for Ann', true],
  ['My sister Paula lives in Leeds', 'Paula lives in York', 'well, shes in York now', false],
  ["The user's mom's birthday is June 3", "The user's dad's birthday is June 13", 'and dads is the 13th', true],
  ["The user's mom's birthday is June 3", "The user's mom's birthday is June 4", 'no, the 4th', false],
  ["The user's mother takes Ramipril 5 mg", 'Die Mutter der Nutzerin nimmt Ramipril 10 mg', 'jetzt 10 mg', false],
  ["The user's mother lives in Leeds", 'Die Schwester der Nutzerin wohnt in Kiel', 'meine Schwester in Kiel', true],
  ['Die Tochter des Nutzers heißt Lena und ist 7', 'Lena ist 8', 'seit gestern 8', false],
  ['Die Tochter des Nutzers heißt Lena und ist 7', 'Lena mag Pferde', 'und sie mag Pferde', true],
])('“%s” and “%s”, told as “%s”: both hold is %s', (known, fact, message, isBoth) => {
  // This shortens the quote to "eggs for Leo" in the two rows with ", eggs", leaving "sorry" or
  // "not nuts" to be found in the message. Elsewhere the whole message is the quote.
  const quote = message.split(/, (?=eggs)/).at(-1)!
  expect(learnt(message, fact, quote, [known], [1])).toEqual([[fact, isBoth ? [] : [known]]])
})
