/*
 * Pins what counts as a change between two readings of a page, given as lines of text with notes
 * in braces. The same pair can differ or not, depending on who asks: changesIn lets clocks and
 * counters go on, with exactly it counts nearly each number, and anyChangesIn adds colours.
 * turnedIn looks at colours alone, and passedBetween at what stood there only in the meantime.
 */
import { expect, test } from 'vitest'
import { anyChangesIn, changesIn, exactly, passedBetween, turnedIn, withLoneNumbers } from '#rules/pages/what-changed'

// Lines are compared by a form without their numbers, and counted. “Hall 1: a click books” and the
// same of Hall 3 share one form: it stood there once and now twice, so the second is new. Where
// the counts agree, as with the two rows that changed places, the order is compared. “00:00” has a
// form of its own, unlike “00:03”.
test.each<[what: string, before: string[], now: string[], changes: string[]]>([
  ['a clock and a counter go on', ['It is 12:04:31', 'Basket (2)'], ['It is 12:04:32', 'Basket (3)'], []],
  ['a button is called otherwise', ['Ansehen'], ['Kaufen'], ['Kaufen', 'No longer there: Ansehen']],
  ['in letters that need no blanks', ['查看'], ['购买'], ['购买', 'No longer there: 查看']],
  ['no time is left', ['00:03 left to look'], ['00:00 left to look'], ['00:00 left to look']],
  ['it is no longer free', ['A touch takes 0 points'], ['A touch takes 50 points'], ['A touch takes 50 points']],
  [
    'a row is called like another one but for its number',
    ['Hall 1: a click books', 'Hall 3: a click shows the plan'],
    ['Hall 1: a click books', 'Hall 3: a click books'],
    ['Hall 3: a click books', 'No longer there: Hall 3: a click shows the plan'],
  ],
  [
    'two rows have changed places',
    ['Hall 1 shows', 'Hall 2 books'],
    ['Hall 1 books', 'Hall 2 shows'],
    ['Hall 1 books', 'Hall 2 shows'],
  ],
  [
    'what made it harmless is gone',
    ['Only a look:', 'A touch takes it'],
    ['A touch takes it'],
    ['No longer there: Only a look:'],
  ],
  [
    'something has moved below another heading, beside what is new',
    ['# Your box', 'Kale', '# We also have', 'Honey, 9 €', 'Cheese'],
    ['Thanks!', '# Your box', 'Kale', 'Honey, 9 €', '# We also have', 'Cheese'],
    ['Thanks!', 'Your box: Honey, 9 €'],
  ],
])('it is seen that %s', (_, before, now, changes) => {
  expect(changesIn(before.join('\n'), now.join('\n'))).toEqual(changes)
})

test('of what is told besides, only what is new has changed', () => {
  // The line in braces is where linesIn divides the page from what is told besides. A line that
  // goes from below it isn't reported, while one that goes from above it is.
  const told = (...lines: string[]) => ['Swift', '{besides, or at another moment}', ...lines].join('\n')
  expect(changesIn(told('Open till six.'), told('A touch buys it.'))).toEqual(['A touch buys it.'])
  expect(changesIn(told('Open till six.'), 'Swift')).toEqual([])
  // A window has come up beside it.
  expect(changesIn(told(), [told(), told('A touch buys it.')].join('\n'))).toEqual(['A touch buys it.'])
})

test('for what somebody has agreed to, each number of a sentence counts, and a mere clock doesn’t', () => {
  // With exactly in place of the default, 7 and 14 January differ. A number in round brackets is
  // let go only right at the end of a button, so “(2) people” counts and “Basket (2)” doesn't.
  const changes = (before: string, now: string) => changesIn(before, now, exactly).length > 0
  expect(changes('Next free visit: Thu 7 Jan', 'Next free visit: Thu 14 Jan')).toBe(true)
  expect(changes('Months: 1', 'Months: 24')).toBe(true)
  expect(changes('[Basket (1)]', '[Basket (2)]')).toBe(false)
  expect(changes('Players (1)', 'Players (2)')).toBe(true)
  expect(changes('No code? [Resend (23) {HERE}]', 'No code? [Resend (22) {HERE}]')).toBe(false)
  expect(changes('[Send to (2) people {HERE}]', '[Send to (3) people {HERE}]')).toBe(true)
  expect(changes('12:04', '12:05')).toBe(false)
})

test('a number that stands alone is that of the line above it, and a clock or a day of a calendar isn’t', () => {
  const changes = (...numbers: string[]) => {
    // Without this step a line such as “3” would be dropped, as it has no letter. Joined to the
    // line above, it is compared as “Your number: 3”.
    const [before, now] = numbers.map((number) => withLoneNumbers(['Your number:', number, 'Veranda'].join('\n')))
    return changesIn(before!, now!, exactly)
  }
  expect(changes('3', '1')[0]).toBe('Your number: 1')
  expect(changes('0 €', '12,50 €')[0]).toBe('Your number: 12,50 €')
  // A colon between numbers, a square bracket or an upright stroke keeps each of these from being
  // joined, so they fall away as lines without words. Zeros with colons are the exception, as the
  // next check shows.
  expect([changes('12:04', '12:05'), changes('[17]', '[18]'), changes('02 | 59', '02 | 58')]).toEqual([[], [], []])
  expect(changes('00:01', '00:00')[0]).toBe('Your number: 00:00')
})

test('of what tells, a sum in a line of its own counts, and a lamp or an hour with what its colour means', () => {
  const page = (sum: string, colour: string) =>
    `In all\n${sum}\nYour line ● {${colour}}\n● {green} free\n● {red} 2 € a minute`
  expect(anyChangesIn(page('18 €', 'green'), page('31 €', 'green'))).toEqual(['In all 31 €'])
  const line = 'Your line ● {red}'
  // Notes are stripped before lines are compared, so the colour is found by turnedIn alone. The
  // line comes once by itself, and once more with the legend that shares its {red}.
  expect(anyChangesIn(page('18 €', 'green'), page('18 €', 'red'))).toEqual([line, `${line} ● {red} 2 € a minute`])
  const hours = (next: string) => `{green} yours\n[10:00 {green, HERE}] [11:00${next}]\nGuests`
  expect(anyChangesIn(hours(''), hours(' {green}'))).toEqual(['[11:00 {green}]', '[11:00 {green}] {green} yours'])
  // anyChangesIn takes the square brackets off a number that has a line to itself, so here “[2]”
  // does join “Guests”, unlike “[17]” above.
  expect(anyChangesIn(`${hours('')}\n[1]`, `${hours('')}\n[2]`)).toEqual(['Guests 2'])
})

// Only a control marked HERE, the look of HERE and a legend with words are compared, each without
// its numbers. So 23 and 9 on the button are the same, and Wren may turn green unnoticed.
test.each([
  ['the control itself', '[Merlin {grey, HERE}] [Wren]', '[Merlin {green, HERE}] [Wren]', ['[Merlin {green, HERE}]']],
  ['how it looks', '{look of HERE: plain; of others there: bold}', '{look of HERE: bold}', ['{look of HERE: bold}']],
  ['a legend', '{green} Free\n{red} Taken', '{red} Free\n{green} Taken', ['{red} Free', '{green} Taken']],
  ['no other control', '[Merlin {grey, HERE}] [Wren {grey}]', '[Merlin {grey, HERE}] [Wren {green}]', []],
  ['no button that counts down', '[Resend (23) {HERE}] [Wren {grey}]', '[Resend (9) {HERE}] [Wren]', []],
  ['no dots below a picture', '{blue}{grey}{grey}', '{grey}{blue}{grey}', []],
])('another colour has changed %s', (_, before, now, changes) => {
  expect(turnedIn(before, now)).toEqual(changes)
})

test('a row with an icon that is about to be pressed has not come and gone, however late somebody else looks there', () => {
  const page = 'Find in my loans [Emma] [… {HERE}]\n[… {HERE}] Renew'
  // This reading lacks the sign “[…]” for the control without a word. passedBetween blanks that
  // sign out on both sides, or the first two lines would seem to have come and gone.
  const meanwhile = ['Find in my loans [Emma]', 'Renew', 'One tap renews all']
  expect(passedBetween(page, page, meanwhile)).toEqual(['One tap renews all'])
})
