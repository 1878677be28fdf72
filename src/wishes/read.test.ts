import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { nowDoes } from '#models/abilities'
import { listed } from '#rules/phrases'
import { likelyBeside, read } from '#wishes/read'
import { isWordOf, type Mark, type WordClass } from '#wishes/said'
import { wishes } from '#wishes/table'
import { verbs } from '#wishes/told'
import { en } from '#wishes/words/en'
import table from './messages.tsv?raw'
import strangers from './strangers.tsv?raw'

const rowsOf = (text: string) =>
  text
    .trim()
    .split('\n')
    .slice(1)
    .map((line) => line.split('\t') as [language: string, text: string, wants: string])

const messages = rowsOf(table)
/** Written by somebody who had seen neither the word lists nor the other table. Whoever extends the lists looks here last. */
const fresh = rowsOf(strangers)

nowDoes('reminders')
nowDoes('pictures')

test('each wish has a name of its own', () => {
  const names = wishes.map(({ name }) => name)
  expect(new Set(names).size).toBe(names.length)
  expect(wishes.filter(({ isCommon, isThere }) => isCommon && (isThere?.() ?? true)).length).toBeLessThanOrEqual(10)
})

test('forms and signs name only classes of words that exist', () => {
  const values = ['time', 'every', 'ahead', 'amount', 'site', 'end', 'what', 'name', 'place', '=', '*', ':', '?', '']
  const known = new Set([...Object.keys(en), ...values])
  const named = wishes.flatMap(({ sure = [], signs = [] }) => [...sure, ...signs].flatMap((form) => form.split(/[ /]/)))
  expect(named.filter((one) => !known.has(one) && !known.has(one.replace(/[?!]$/, '')))).toEqual([])
})

test('a form that orders something has a verb that orders', () => {
  const hasVerb = (form: string) => form.split(/[ /]/).some((one) => verbs.includes(one.replace(/[?!]$/, '') as Mark))
  const orders = wishes.filter(({ reads, needsNoOrder }) => !reads && !needsNoOrder)
  const silent = orders.flatMap(({ name, sure = [] }) =>
    sure.filter((form) => form !== '*' && !hasVerb(form)).map((form) => `${name}: ${form}`),
  )
  // "Auf dunkel stellen" has its verb behind.
  expect(silent, 'add its verb to `verbs` in told.ts, or nothing is ordered; `npm run why "…"` tells more').toEqual([
    'look: onto look',
  ])
})

test.each(Object.entries(import.meta.glob<Record<string, object>>('./words/*.ts', { eager: true })))(
  'the words of %s are heard, and stand in classes that exist',
  (_, file) => {
    const [[name, words] = ['', '']] = Object.values(file).flatMap((lists) => Object.entries(lists).slice(-1))
    expect(isWordOf(listed(words)[0]!, name as WordClass)).toBe(true)
    expect(Object.values(file).flatMap((lists) => Object.keys(lists).filter((one) => !(one in en)))).toEqual([])
  },
)

test.each([...messages, ...fresh])('%s: %s', (_, text, wants) => {
  const names = read(text).sure.map(({ wish }) => wish.name)
  if (names.length > 0) expect(names.join(' + ')).toBe(wants)
})

test.each([
  ['show me pics of a frozen lake', 'media'],
  ["montre-moi des photos d'un lac gelé", 'media'],
  ['my chats about the wedding', 'recall'],
  ['zeig mir den Browserverlauf', 'history'],
  ['sind meine chats irgendwo gesichert?', ''],
  ['ab jetzt heißt du Max', 'rename'],
  ['change your name to Nova please', 'rename'],
  ['what am I tracking?', 'records'],
  ['review my workload', 'records'],
  ['list my chats', 'chat'],
  ['watch a flight', 'watch'],
  ['watch my Gmail inbox for new mail', 'watch'],
  ['what day is it', 'clock'],
  ['what day is the market?', ''],
  ["from now on you're called Max", 'rename'],
  ['desde ahora te llamas Max', 'rename'],
  ['ab jetzt heißt du mich bitte jeden Tag willkommen', ''],
  ['du heißt Max, oder?', ''],
])('“%s” needs no model for: %s', (text, wants) => {
  expect(read(text).sure.map(({ wish }) => wish.name)).toEqual([wants].filter(Boolean))
})

test.each([
  'Add buy milk to my Google Tasks',
  'What is on my Google Tasks?',
  'Close issue 9 in ann/lakes and put "oil the jetty" on my Google Tasks',
  'Setz Milch auf meine Todoist-Liste',
])('%s is not for the lists of the app', (text) => {
  expect(read(text).sure).toEqual([])
})

test.each([
  'Fetch the news every morning at 7',
  'Jeden Tag um 8 das Wetter holen',
  'Préparer un résumé tous les jours à 8h',
  'Pegar o preço do bitcoin todo dia às 9h',
])('%s is no chore of the user, to be reminded of', (text) => {
  expect(read(text).sure).toEqual([])
})

test.each([
  ['fais une note vocale : bon anniversaire maman', ''],
  ['haz una nota de voz: feliz cumpleaños', ''],
  ['fai una nota adesiva: non toccare', ''],
  ['fais une note : vocalises à 8h', 'note'],
  ['note courses : lait et pain', 'note'],
])('which kind of note is meant stands behind it, and a model knows it: %s', (text, wants) => {
  expect(read(text).sure.map(({ wish }) => wish.name)).toEqual([wants].filter(Boolean))
})

test.each([
  ['remind me to turn the soup down in twenty minutes actually fifteen', ''],
  ['remember I am allergic to peanuts no hazelnuts', ''],
  ['erinner mich um halb acht an Enes nee warte um Viertel nach sieben', ''],
  ['rappelle-moi à 8h d’appeler Ann pardon Léa', ''],
  ['remind me tomorrow at 8 to say sorry to Ann', 'reminder'],
])('“%s” is put right within itself, and a model knows what is left of it: %s', (text, wants) => {
  expect(read(text).sure.map(({ wish }) => wish.name)).toEqual([wants].filter(Boolean))
})

test.each([
  ['how much is a ps5', 'search'],
  ['diesel price today', 'search'],
  ['what does a haircut cost in Berlin', 'search'],
  ['was kostet eine PS5', 'search'],
  ['cuánto cuesta una ps5', 'search'],
  ["prix du diesel aujourd'hui", 'search'],
  ['quanto custa um ps5', 'search'],
  ['ps5多少钱', 'search'],
  ['how much is Apple stock', 'price, search'],
  ['cuánto valen las acciones de Apple', 'price, search'],
  ['苹果股票多少钱', 'price, search'],
  ['save everything to a file pls, this laptop is dying', 'backup, library'],
  ['quiero ahorrar 2000 euros hasta verano, me ayudas?', 'goal'],
  ['I want to have 2 pizzas tonight', ''],
  ["anything I'm forgetting?", 'records'],
  ['Delete all files in your folder', 'library'],
  ['show me what a capybara looks like', 'media'],
  ['are my chats safe', 'recall, setting'],
  ['¿puedo usar esta app en mi móvil?', 'library, setting'],
  ['welche seite hatte ich vorhin offen?', 'history'],
  ["d'ora in poi rispondi più corto", 'mail, remember'],
  ['Denk ab jetzt gründlicher nach', 'effort'],
  ['how do i talk to you instead of typing', 'setting'],
  ['mach mir einen agenten der mir beim kochen hilft', 'agent'],
])('a model is reminded with “%s” of: %s', (text, names) => {
  expect(
    read(text, newChat('Talk'))
      .likely.map(({ name }) => name)
      .join(', '),
  ).toBe(names)
})

test('many orders need no model', () => {
  expect(messages.filter(([, text]) => read(text).sure.length > 0).length).toBeGreaterThan(50)
  expect(fresh.filter(([, text]) => read(text).sure.length > 0).length).toBeGreaterThan(25)
})

// Each of these costs a call of a model, which may take eight seconds.
test.each([
  ['stick some oats on the list, and remind me tomorrow to call Ann', 'list', ['reminder']],
  ['pon pimientos en la lista y esta noche recuérdame sacar al perro', 'list', ['reminder']],
  ['lösch die Erinnerung an die Hennen und erinner mich stattdessen um 18 Uhr', 'planned', ['reminder']],
  ['give me a nudge on wednesday at 11, the boiler man is coming then and i always forget him', 'reminder', []],
  ['kanst du die erinnerung mit den hühnern eine Stunde nach hinten schieben', 'planned', []],
  ['i want an app that splits the bill between flatmates', 'build', []],
  ['go on wikipedia and look up who designed the opera house', 'open', []],
])('“%s”: beside the %s a model is asked for %j', (text, name, others) => {
  const wish = wishes.find((one) => one.name === name)!
  const beside = likelyBeside({ wish, found: {} }, text).map((one) => one.name)
  expect(beside).toEqual(others)
})
