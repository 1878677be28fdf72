/*
 * Checks how the lines of a question get their marks for what is set, left out or chosen. Elements
 * give the state that the markup claims, and choicesSeen corrects it by the drawn page before
 * withSetChoices writes ☑, ☐ or ○ into the lines. The label of the pressed button matters there,
 * as looks count only for what stands before it. The later tests fold long lists of ticked names
 * into one line, and drop chosen lines that the drawing contradicts.
 */
import { expect, test } from 'vitest'
import { choicesSeen, withFewTicked, withoutUnset, withSetChoices } from '#rules/pages/set-choices'
import { expectLittleWork } from '../../../tests/support/hostile'

/**
 * Without a type neither of these is a box, so one that isn't set gets ○, and that only in a part
 * of the line that has a ☑. The rows for ☐ add the type checkbox.
 */
const set = (text: string) => ({ text, value: 'checked' })
const left = (text: string) => ({ text, value: 'unchecked' })

// A short name needs company: M is marked in “Size S M L”, where three names stand, but not in
// “Mug by M. Lee”, where it is the only one. If the pressed button is itself one of the choices,
// the line stays as it was.
test.each<[line: string, choices: (ReturnType<typeof set> & { type?: string })[], told: string]>([
  ['1 tin 20 € 12 tins 19 € each', [left('1 tin 20 €'), set('12 tins 19 € each')], '○ 1 tin 20 € ☑ 12 tins 19 € each'],
  ['One time Subscribe', [left('One time'), set('Subscribe')], '○ One time ☑ Subscribe'],
  [
    'Subscribe and save 18 €, each month',
    [left('One time'), set('Subscribe and save')],
    '☑ Subscribe and save 18 €, each month',
  ],
  ['One time 20 €', [left('One time'), set('Subscribe')], 'One time 20 €'],
  ['Lunch Bus Guide', [set('Lunch'), left('Bus'), set('Guide')], '☑ Lunch ○ Bus ☑ Guide'],
  ['Size S M L', [left('S'), set('M'), left('L')], 'Size ○ S ☑ M ○ L'],
  ['Mug by M. Lee', [left('S'), set('M')], 'Mug by M. Lee'],
  ['☑ Gift wrap 3 €', [set('Gift wrap')], '☑ Gift wrap 3 €'],
  ['Gift wrap ☑', [set('Gift wrap')], '☑ Gift wrap'],
  ['One time Buy', [set('One time'), left('Buy')], 'One time Buy'],
  [
    'Email Send me your newsletter',
    [{ ...left('Send me your newsletter'), type: 'checkbox' }],
    'Email ☐ Send me your newsletter',
  ],
  ['Tea 12 €', [{ ...left('Tea'), type: 'checkbox' }], 'Tea 12 €'],
])('of “%s” the user reads which one is set', (line, choices, told) => {
  expect(withSetChoices([line], choices, 'Buy')).toEqual([told])
})

// A name may stand on either side of its mark, but “Driver” before two marks with names behind
// them is the question. Where one button is filled, that outweighs the markup. In the last row the
// drawing says both of “Yes”, so the markup decides.
test.each([
  ['Coffee 19 € · Every month again', [], 'Every month again [☑]', 'Coffee 19 € · ☑ Every month again'],
  ['Coffee 19 € · Every month again', [], '{blue} ☐ Every month again', 'Coffee 19 € · ☐ Every month again'],
  ['Once · Monthly', [], '[☐ Once] [☑ Monthly {blue}]', 'Once · ☑ Monthly'],
  ['Once · Monthly', [set('Once'), left('Monthly')], '[Once {blue}] [Monthly {blue, filled}]', 'Once · ☑ Monthly'],
  ['Once · Monthly', [set('Once'), left('Monthly')], 'Tea | [☑ Once] [☐ Monthly]', '☑ Once · Monthly'],
  ['Driver With one Without', [], 'Driver [☐] With one [☑] Without', 'Driver With one ☑ Without'],
  ['Yes · No', [set('Yes'), left('No')], '[☐ Yes] [☑ No]\nThe page says: [☑ Yes] [☐ No]', '☑ Yes · No'],
])('of “%s” (%j) that is drawn as “%s” the user reads “%s”', (line, choices, drawn, told) => {
  const seen = choicesSeen(choices, `The page says: Cart\nThe page says: ${drawn}`)
  expect(withSetChoices([line], seen, 'Buy')).toEqual([told])
})

// The note in braces has to be dropped first, or its own words before the ☑ would be taken for the
// name of a second switch.
test('a switch that lies above the button is told once', () => {
  const clue =
    'Heading: Cart\n{straight above HERE: [☑] Every month again / Cart}\nThe page says: [☑ {blue}] Every month again'
  expect(choicesSeen([], clue).map(({ text }) => text)).toEqual(['Every month again'])
})

// A drawn mark makes a choice of the div, which has no state in the markup. The link “News” is
// known as something else, so its mark adds nothing.
test('boxes that stand in one line are told each by its name, and so is what only looks like one', () => {
  const clue = 'The page says: [☑] Mat, 3 € [☐] Tea, 2 €\nThe page says: [☑ Each month, 9 €]\nThe page says: [☑ News]'
  const plain = [
    { text: 'Each month, 9 €', tag: 'div' },
    { text: 'News', tag: 'a' },
  ]
  const rows = ['Mat, 3 € Tea, 2 €', 'Each month, 9 €', 'News']
  expect(withSetChoices(rows, choicesSeen(plain, clue), 'Book')).toEqual([
    '☑ Mat, 3 € Tea, 2 €',
    '☑ Each month, 9 €',
    'News',
  ])
})

// If the line of what was agreed to before were read too, ☑ and ☐ would cancel each other and the
// outdated “unchecked” of the markup would stay.
test('what was ticked since the user has agreed is told as it is by now', () => {
  const clue = 'The page says now: [☑] Rent skis, 25 €\nAgreed to before: Course / ☐ Rent skis, 25 €'
  const seen = choicesSeen([{ ...left('Rent skis, 25 €'), type: 'checkbox' }], clue)
  expect(withSetChoices(['Rent skis, 25 €'], seen, 'Join')).toEqual(['☑ Rent skis, 25 €'])
})

test('of three buttons beside one another the one that is filled is set, wherever a line names it', () => {
  const three = ['Once 5 €', 'Whole boat 90 €', 'All year 60 €'].map((text, at) => ({
    text,
    looks: at === 1 ? 'one' : '',
  }))
  const lines = ['Saturday · Whole boat 90 €', 'Once 5 €']
  expect(withSetChoices(lines, [...three, { text: 'Book' }], 'Book')).toEqual([
    'Saturday · ☑ Whole boat 90 €',
    'Once 5 €',
  ])
})

/**
 * Neighbours with these looks are taken two by two, in the order of the page.
 */
const pair = (one: string, other: string) => [
  { text: one, looks: 'left' },
  { text: other, looks: 'set' },
]

// In the second row the line is only the beginning of a button's text, which is enough as no other
// name begins like that. In the last two both buttons are deeds, so neither is a choice.
test.each([
  ['Once Monthly 5 €', pair('Once', 'Monthly'), '○ Once ☑ Monthly 5 €'],
  ['12 tins, every month', pair('1 tin 20 €', '12 tins, every month 17 € each'), '☑ 12 tins, every month'],
  ['Share Follow', pair('Share', 'Follow'), 'Share Follow'],
  ['Reject Accept', pair('Reject', 'Accept'), 'Reject Accept'],
])('“%s” beside two buttons, of which only the looks tell which one is set', (line, two, told) => {
  const buy = { text: 'Buy' }
  expect(withSetChoices([line], [...two, buy], 'Buy')).toEqual([told])
  // It comes only after what is pressed, or is that itself.
  expect(withSetChoices([line], [buy, ...two], 'Buy')).toEqual([line])
  // Only the first button stands before the pressed one here, and half a pair tells nothing.
  expect(withSetChoices([line], two, two[1]!.text)).toEqual([line])
})

// The last line holds all 300 names, so each name is sought in a long text as well as in 300 short
// ones.
test('a page with hundreds of ticked boxes is read at once', () => {
  const names = Array.from({ length: 300 }, (_, place) => `Partner ${place} of this site`)
  const read = () => withSetChoices([...names, names.join(' ')], names.map(set), 'Next')
  expectLittleWork(read, '300 boxes', 2000)
  expect(read().slice(0, 2)).toEqual(['☑ Partner 0 of this site', '☑ Partner 1 of this site'])
})

// A sum, a costly word and a sentence each keep a line out of the count, which leaves 214. Up to
// six names are not folded at all.
test('of many ticked names the question counts, and tells by itself what may cost or bind', () => {
  const friends = Array.from({ length: 214 }, (_, at) => `☑ Friend ${at}`)
  const more = ['☑ Gift wrap 3 €', '☑ Protection', '☑ I join the club, too']
  const told = withFewTicked(['People you know', ...friends, ...more])
  expect(told).toEqual(['People you know', ...more, expect.stringMatching(/^☑ 214: Friend 0, Friend 1, .*…$/)])
  expect(withFewTicked(friends.slice(0, 6))).toEqual(friends.slice(0, 6))
})

// “of” in small letters gives Lakeville a form of its own, and the rarest form comes first. “Alle
// Mitglieder” is written like the friends, so only the reader's naming sets it apart: 60 and 1 are
// 61. A reader who names more than six is ignored, and all are folded.
test('among many ticked names the one that isn’t like them is told, be it by its form or because a reader has named it', () => {
  const friends = Array.from({ length: 60 }, (_, at) => `☑ ${'ABCDEFGHIJ'[at % 10]}nna ${'KLMNOP'[at % 6]}ovak`)
  const told = withFewTicked([...friends, '☑ All of Lakeville', '☑ Alle Mitglieder'], ['☑ Alle Mitglieder'])
  expect(told).toEqual(['☑ Alle Mitglieder', expect.stringMatching(/^☑ 61: All of Lakeville, .*…$/)])
  expect(withFewTicked(friends, friends)).toHaveLength(1)
})

// The markup has Saturday checked and the drawing doesn't, so its line goes, even with “Day: ”
// before the name.
test('of two dots with each other’s names only the day beside the filled one is told', () => {
  const elements = [
    { text: 'Sunday 17', type: 'radio', value: 'unchecked' },
    { text: 'Saturday 9', type: 'radio', value: 'checked' },
  ]
  const clue = 'The page says: [☐] Saturday 9\n[☑] Sunday 17'
  const told = withoutUnset(['☑ Sunday 17', '◉ Day: Saturday 9', 'Name: Ann'], elements, clue)
  expect(told).toEqual(['☑ Sunday 17', 'Name: Ann'])
})

// The drawing shows no mark here. A line is dropped only for an element that the markup has
// checked and the drawing unchecked, so the second “Yes” and “Gold” do no harm.
test('what was chosen is told though something else of that name isn’t set', () => {
  const lines = ['◉ Insurance: Yes', '◉ Gold']
  expect(withoutUnset(lines, [set('Yes'), left('Yes'), left('Gold')], 'The page says: Insurance, news')).toEqual(lines)
})
