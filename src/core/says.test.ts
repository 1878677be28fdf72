/*
 * Holds the sentence files of all rooms against each other and against the code that tells them,
 * then tries out how a language is chosen. Files are read from the disk by paths that start in the
 * working folder, and the code is searched both as text and as a syntax tree, so a missing key or
 * value shows without running the app. Some tests teach `#core/says` a language by hand, and it
 * stays known to the tests after them, except where the modules are loaded anew.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { parse } from '@babel/parser'
import { expect, test, vi } from 'vitest'
import { learnTongue, type Sentences, catalogue as sayings, tongueFor } from '#core/says'
import { whenOf } from '#core/when'
import { fill } from '#rules/language/fill'
import { remembered } from '#rules/worked-out-once'
import { savedChat } from '../../tests/support/saved-state'

// Never loaded: it tells the test runner that a change of any file is one for this test.
import.meta.glob('../**/*.ts')

/**
 * Windows gives backslashes, and the patterns below look for `/says/`.
 */
const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).map((file) => file.replaceAll('\\', '/'))
/**
 * `packing/says/en.json` would give the room `packing`. A path that doesn't match gives an empty
 * list, which `flatMap` drops.
 */
const rooms = files.flatMap((file) => /^(.+)\/says\/en\.json$/.exec(file)?.[1] ?? [])
const read = remembered((file): Sentences => JSON.parse(readFileSync(`src/${file}.json`, 'utf8')))
const catalogue = (room: string, tongue: string) => read(`${room}/says/${tongue}`)
const english = new Map(rooms.map((room) => [room, catalogue(room, 'en')]))
const server = (tongue: string): Sentences => JSON.parse(readFileSync(`server/says/${tongue}.json`, 'utf8'))
const tongues = readdirSync('src/core/tongues').map((file) => file.replace('.ts', ''))
/** These have what is said about reminders, notes and lists, what stands around an answer, and all else in English. */
const everyday = ['memory', 'rules', 'schedule', 'turn']
/**
 * So `nl` is asked for in `turn` but not in `builder`, while `de` is asked for in both.
 */
const isSpoken = (room: string, tongue: string) => !['nl', 'pl', 'sv'].includes(tongue) || everyday.includes(room)

/** The names of what a sentence is filled with. */
function gapsOf(sentence: string): string[] {
  const asked = new Set<string>()
  // `fill` itself shows which names it needs: each one that it looks up lands in the set, and the
  // lookup gives undefined. For `{who} at {place}` that is `who` and `place`.
  const values = new Proxy({}, { get: (_, name) => void asked.add(String(name)) })
  fill(sentence, values, 'en')
  return [...asked]
}

/**
 * Opened braces less closed ones: `{who} at {place` gives 1, and a sentence with both closed gives
 * 0.
 */
const balance = (sentence: string) =>
  [...sentence].reduce((open, letter) => open + (letter === '{' ? 1 : letter === '}' ? -1 : 0), 0)

test.each(
  rooms.flatMap((room) => tongues.flatMap((tongue) => (isSpoken(room, tongue) ? [[room, tongue] as const] : []))),
)('what “%s” says is there in “%s”', (room, tongue) => {
  const own = catalogue(room, tongue)
  // Lists are compared in their order, so a translation has to keep the keys in the same order as
  // English, not just have them all.
  expect(Object.keys(own)).toEqual(Object.keys(english.get(room)!))
  const faulty = Object.entries(own).filter(([, sentence]) => !sentence || balance(sentence) !== 0)
  expect(faulty).toEqual([])
})

test('no Korean sentence has an ending that would have to follow the last letter of a name', () => {
  // These endings change with whether the word before them ends in a vowel or a consonant, which
  // nobody knows of a name that is filled in. The last part wants no further Korean syllable:
  // `{name}을 ` is found, `{name}이라` is not.
  const follows = /\{\w+\}[”*`]*(?:[을를은는이가과와]|으?로|이에요|예요)(?![가-힣])/
  // “일요일이에요”: a date ends with its weekday there.
  const isDay = (key: string) => ['tomorrow', 'yesterday', 'now'].includes(key)
  const varying = rooms.flatMap((room) =>
    Object.entries(catalogue(room, 'ko')).filter(([key, sentence]) => follows.test(sentence) && !isDay(key)),
  )
  expect(varying).toEqual([])
})

test('a language that has only a part of what a room says names it as English does', () => {
  const unknown = files.flatMap((file) => {
    // For all other files the room stays empty, and nothing is compared.
    const [, room = '', tongue = ''] = /^(.+)\/says\/(nl|pl|sv)\.json$/.exec(file) ?? []
    return room ? Object.keys(catalogue(room, tongue)).filter((key) => !(key in english.get(room)!)) : []
  })
  expect(unknown).toEqual([])
})

test.each(tongues)('what the server says by itself is there in “%s”', (tongue) => {
  expect(Object.keys(server(tongue))).toEqual(Object.keys(server('en')))
})

test('a new language is its own files, and its times are told in it at once', () => {
  const says = sayings('packing', { packed: 'Done. I remind you {when}.' })
  // Being known already, Dutch needs no file in `tongues` and is not loaded.
  learnTongue('nl', {
    '../../packing/says/nl.json': { packed: 'Klaar. Ik herinner je {when}.' },
    '../../rules/says/nl.json': { 'when.dayAt': '{day} om {hours}', 'when.everyDay': 'elke dag' },
  })
  const said = 'Herinner me elke dag om acht uur aan de medicijnen'
  // All seven days make `when.everyDay`, which `when.dayAt` joins with the hours: `elke dag om
  // 8:00`. That text then fills `{when}` in the sentence of the other room.
  const when = whenOf({ kind: 'weekly', days: [1, 2, 3, 4, 5, 6, 7], time: '08:00' }, said)
  expect(says(said)('packed', { when })).toBe('Klaar. Ik herinner je elke dag om 8:00.')
})

test('what tells no language is answered in that of the chat, or else of the browser', () => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('de-AT')
  // The first is judged by the last text alone, the second by the whole chat.
  const spoken = (...said: string[]) => [tongueFor(said.at(-1)), tongueFor(savedChat('one', said))]
  expect(spoken('Pizza, 20 min')).toEqual(['de', 'de'])
  expect(spoken('Pizza in 20 min')).toEqual(['de', 'de'])
  expect(spoken('Remind me about the pizza')).toEqual(['en', 'en'])
  // The last text tells nothing, so alone it falls back to German. The chat still has its French
  // beginning to go by.
  expect(spoken('Combien de temps pour la pizza ?', 'Dix minutes.', '20 min, pizza')).toEqual(['de', 'fr'])
  // A chat may begin with a file alone.
  expect(tongueFor(savedChat('one', []))).toBe('de')
  // What stands on a screen is said to nobody.
  expect([tongueFor(''), tongueFor(null)]).toEqual(['en', 'en'])
})

test('whoever writes in a language without sentences reads the next that their browser names', () => {
  // Turkish has no catalogue, so the first in this list that has one is taken: `de`. In the second
  // list `en` stands before `de` and wins.
  const languages = vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['tr-TR', 'tr', 'de-DE', 'en-US'])
  expect(tongueFor('Alışveriş listesine süt ekle')).toBe('de')
  expect(tongueFor('Add milk to my shopping list')).toBe('en')
  languages.mockReturnValue(['fi-FI', 'en-US', 'de'])
  expect(tongueFor('Lisää maito ostoslistalle')).toBe('en')
})

interface Node {
  type: string
  [more: string]: unknown
}

/** Each call that tells a sentence, with the names of its values. To look for its key in a list tells nothing. */
function* toldIn(node: unknown): Generator<{ key: string; values: string[] | null }> {
  if (!node || typeof node !== 'object') return
  const { type, callee, arguments: given } = node as Node & { callee?: { property?: Node }; arguments?: Node[] }
  const [key, values] = given ?? []
  if (type === 'CallExpression' && key?.type === 'StringLiteral' && callee?.property?.name !== 'includes') {
    const named = (values?.properties ?? []) as (Node & { key?: { name: string } })[]
    // With a variable or a spread the names can't be read from the code, so `values` becomes null
    // and the caller passes over that call. A call without values gives an empty list instead.
    const isPlain =
      !values || (values.type === 'ObjectExpression' && named.every((one) => one.type === 'ObjectProperty'))
    yield { key: key.value as string, values: isPlain ? named.map((one) => one.key!.name) : null }
  }
  // Goes on inside the call too, since a sentence may be told among the values of another.
  for (const part of Object.values(node)) yield* toldIn(part)
}

/**
 * A translation may need a value that English does without, so the gaps of all languages are
 * gathered. A name that comes twice does no harm.
 */
const needs = (room: string, key: string) =>
  ['en', ...tongues.filter((tongue) => isSpoken(room, tongue))].flatMap((tongue) =>
    gapsOf(catalogue(room, tongue)[key] ?? ''),
  )

test('each sentence is told somewhere, and given all that it needs', () => {
  const code = new Map(
    files.filter((file) => /(?<!\.test)\.ts$/.test(file)).map((file) => [file, readFileSync(`src/${file}`, 'utf8')]),
  )
  // By its key, by the beginning of it, or by what is said in English.
  const told = new Set([...code.values()].flatMap((text) => text.match(/'[\w.]+'|`[\w.]+\.(?=\$\{)/g) ?? []))
  // `failure.timeout` counts as told by its own key, by a template that begins with `failure.`, or
  // by `'failure'` alone, as `oneOf` and `retell` are given it.
  const isTold = (key: string) => {
    const group = key.replace(/\.\w+$/, '')
    return told.has(`'${key}'`) || told.has(`\`${group}.`) || told.has(`'${group}'`)
  }
  const untold = rooms.flatMap((room) =>
    Object.keys(english.get(room)!)
      .filter((key) => !isTold(key))
      .map((key) => `${room}: ${key}`),
  )
  expect(untold).toEqual([])

  const lacking: string[] = []
  for (const [file, text] of code) {
    const said = Array.from(text.matchAll(/'#([\w/]+)\/says'/g), ([, room]) => room!).filter((room) =>
      english.has(room),
    )
    if (said.length === 0) continue
    for (const { key, values } of toldIn(parse(text, { sourceType: 'module', plugins: ['typescript'] }).program)) {
      // A file may use several rooms that have the same key. Which one is meant isn't looked up:
      // it is enough that the values suffice for one of them.
      const rooms = said.filter((room) => key in english.get(room)!)
      const isGiven = (room: string) => needs(room, key).every((name) => values?.includes(name))
      if (values && rooms.length > 0 && !rooms.some(isGiven)) lacking.push(`${file}: ${key}`)
    }
  }
  expect(lacking).toEqual([])
})

test('what comes in English is told in the language of its place, and a button is known in each', () => {
  const says = sayings('packing', {
    pack: 'Pack it',
    'why.silent': '{who} at {place} is silent.',
    'why.not': 'Not packed: {why}',
    'why.who': 'Your suitcase',
  })
  const german = {
    pack: 'Pack ihn',
    'why.silent': '{who} ({place}) schweigt.',
    'why.not': 'Nicht gepackt: {why}',
    'why.who': 'Dein Koffer',
  }
  learnTongue('de', { '../../packing/says/de.json': german })
  // The latest words are English, but the answer stands after a German question. So `says(chat)`
  // speaks English, and `says(chat, answer)` German.
  const chat = savedChat('c', ['Packst du mir bitte den Koffer?', 'Gern.', 'Now tell me what is in it'])
  const [, answer] = chat.messages
  expect(says(chat)('pack')).toBe('Pack it')
  const words = says(chat, answer)
  expect(words('pack')).toBe('Pack ihn')
  // `why.not` matches first, and its `{why}` is retold in turn. That part has lost its full stop,
  // so it is found as `why.silent` only with one added, which is cut off again. `{who}` becomes
  // `Dein Koffer`, while `{place}` stays `home`.
  expect(words.retell('why', 'Not packed: Your suitcase at home is silent')).toBe(
    'Nicht gepackt: Dein Koffer (home) schweigt',
  )
  // This is the sentence `pack`, which is not in the group `why`, so it stays as it is.
  expect(words.retell('why', 'Pack it')).toBe('Pack it')
  // An empty object means that the text was recognised and had nothing to fill; null means that it
  // was not.
  expect(says.heard('Pack ihn', 'pack')).toEqual({})
  expect(says.heard('Dein Koffer (home) schweigt.', 'why.silent')).toEqual({ who: 'Dein Koffer', place: 'home' })
  expect(says.heard('Pack ihn aus', 'pack')).toBeNull()
})

test('after a reload, a question is still known that was asked in another language than the answer', async () => {
  // The imports have to come after this: both modules then share a new `#core/says` that knows no
  // language but English.
  vi.resetModules()
  const { readyToSay } = await import('#core/says')
  const { builderSays } = await import('#builder/says')
  const asked = 'Soll ich das bauen?'
  const chat = savedChat('c', ['Bau mir bitte eine Seite für meine Bäckerei', asked, 'Yes, please build it for me'])
  expect(builderSays.heard(asked, 'shall')).toBeNull()
  // The latest message is English. German is brought because the answers given lately are looked
  // at as well.
  await readyToSay(chat)
  expect(builderSays.heard(asked, 'shall')).toEqual({})
  expect(builderSays(chat, chat.messages[1])('shall')).toBe(asked)
  expect(builderSays(chat)('shall')).toBe('Shall I build it?')
})

test('no name of a chat, a file or a goal ends its quotation in a notice, and goes on as the app’s word', () => {
  const telling = /(?:notify20|offerUndo|noteUndo|confirmDlg132|toast132)\(|^\s*(?:const )?(?:title|step|back)\b.*`/
  // Finds `“${title}”` but not `“${quoted(title)}”`. A quotation mark right after `=` is passed
  // over, as in an attribute.
  const bare = /(?<!=)[“"]\$\{(?!quoted\()[^}]*\}[”"]/
  const isBare = (line: string) => telling.test(line) && bare.test(line) && !line.includes('html`')
  const own = files.filter((file) => /(?<!\.test|\.fixture)\.ts$/.test(file))
  expect(own.flatMap((file) => readFileSync(`src/${file}`, 'utf8').split('\n').filter(isBare))).toEqual([])
})
