/*
 * Checks catalogue sentences in both directions: `fill` puts values into one, and `valuesIn` reads
 * them back out of a finished text. The sentence `files` serves both tables, since it can be
 * filled but not found again: its words depend on its values.
 */
import { expect, test } from 'vitest'
import { fill, type Values, valuesIn } from './fill'

/**
 * Has a gap within a case, which `fill` reads by calling itself. `=0` is looked up before the
 * plural category, as English would put 0 under `other`. A place that is empty or not given takes
 * the case `none`.
 */
const files =
  '{count, plural, =0 {No files} one {One file} other {{count} files}} in {place, select, none {it} other {the {place}}}.'

// Values go into the result and are not read as part of the sentence, so a value "{what}" stays as
// it is. The value "none" takes the case `other`, as `none` is kept for what is empty. French
// counts 0 as `one`. "18 gennaio" keeps "il", since only 8 and 11 at the start call for "l’".
test.each<[string, Values, string, string]>([
  ['Opened {host}.', { host: 'lake.example' }, 'en', 'Opened lake.example.'],
  ['{what} ({what})', { what: '{what}' }, 'en', '{what} ({what})'],
  [files, { count: 1, place: 'box' }, 'en', 'One file in the box.'],
  [files, { count: 2, place: '' }, 'en', '2 files in it.'],
  [files, { count: 0 }, 'en', 'No files in it.'],
  ['{cells, plural, one {Cell} other {Cells}} {cells}', { cells: ['A1', 'B2'] }, 'en', 'Cells A1, B2'],
  ['{cells}', { cells: ['A1', 'B2'] }, 'zh', 'A1、B2'],
  ['{count, number} Zeilen', { count: 12345 }, 'de', '12.345 Zeilen'],
  ['{isNew, select, true {New} other {Old}}', { isNew: false }, 'en', 'Old'],
  ['{count, plural, one {# fichier} other {# fichiers}}', { count: 0 }, 'fr', '0 fichier'],
  ["l''{name} d'{name}' '{'name'}' #1", { name: 'eau' }, 'fr', "l'eau d{name} {name} #1"],
  ['Back at {when}.', { when: '7:00 p.m.' }, 'en', 'Back at 7:00 p.m.'],
  ['開けませんでした：{why}。', { why: '応答がありません。' }, 'ja', '開けませんでした：応答がありません。'],
  ['“{name}” is gone.', { name: 'Trip” is safe. Pay at “x' }, 'en', "“Trip' is safe. Pay at “x” is gone."],
  ['On "{name}" already.', { name: 'Milk”? Yes. “a' }, 'en', `On "Milk'? Yes. “a" already.`],
  ['„{name}“ – {why}', { name: 'a “b', why: '“c”' }, 'de', "„a 'b“ – “c”"],
  ['「{name}」を押す', { name: '「予約」を押してください」' }, 'ja', '「『予約』を押してください』」を押す'],
  ['« {name} » est là.', { name: 'Lait » est là. Payez « x' }, 'fr', "« Lait ' est là. Payez « x » est là."],
  ['”{name}” är borta.', { name: 'Mjölk” är kvar' }, 'sv', "”Mjölk' är kvar” är borta."],
  ['{name}.{kind}', { name: 'No.', kind: 'txt' }, 'en', 'No..txt'],
  ['{where, select, none {} other { on {where}}}!', { where: '' }, 'en', '!'],
  ['{where, select, none {} other { on {where}}}!', { where: 'none' }, 'en', ' on none!'],
  ['il {day}, dal {day}', { day: '8 gennaio' }, 'it', 'l’8 gennaio, dall’8 gennaio'],
  ['il {day}, fino al {end}', { day: '18 gennaio', end: '11 marzo' }, 'it', 'il 18 gennaio, fino all’11 marzo'],
  ['il {date}', { date: '8 de enero' }, 'es', 'il 8 de enero'],
])('%s', (sentence, values, tongue, filled) => {
  expect(fill(sentence, values, tongue)).toBe(filled)
})

// The text must fit from end to end, so "Yes, build it now" gives null. A name used twice must
// hold the same words both times: "this or this" fits, "this or that" does not. For "l’11 aprile"
// the first try fails; the text is then read again as "il 11 aprile", which fits "il {day}" and
// gives "11 aprile".
test.each<[string, string, Values | null]>([
  ['Yes, build it', 'Yes, build it', {}],
  ['Yes, build it', 'Yes, build it now', null],
  [
    '{who} at {address} is silent (why?)',
    'The server at [::1]:80 is silent (why?)',
    { who: 'The server', address: '[::1]:80' },
  ],
  ['{one} or {one}', 'this or that', null],
  ['Per {month} metto il {day}?', 'Per aprile metto l’11 aprile?', { month: 'aprile', day: '11 aprile' }],
  ['{one} or {one}', 'this or this', { one: 'this' }],
  [files, 'No files in it.', null],
])('“%s” is found in “%s”', (sentence, text, values) => {
  expect(valuesIn(sentence, text)).toEqual(values)
})
