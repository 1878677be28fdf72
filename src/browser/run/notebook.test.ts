import { expect, test } from 'vitest'
import { doneBefore, noteDone, noteShown, shownBefore } from '#browser/run/notebook'
import type { Job } from '#browser/run/one-run'
import type { BrowserTask } from '#chats/browser-cards'
import type { HeldSending } from '#rules/wire/live-view-routes'

const shown = (...pages: [url: string, ...lines: string[]][]) => ({
  upTo: 1,
  pages: pages.map(([url, ...lines]) => ({ url, lines })),
})
const told = (task: BrowserTask, url: string, ...here: string[]) => [
  ...shownBefore({ task, run: {} } as Job, [url], here).keys(),
]

test('what a site has said holds on all its pages and hosts, whatever was opened or refused since, and on those that it leads to', () => {
  const task: BrowserTask = {}
  const rule = 'In our calendars a touch books the hour.'
  noteShown(task, shown(['https://www.club.example/', rule, 'Courts']), {
    ...{ url: 'https://www.club.example/', text: '' },
    elements: [{ href: 'https://hours.example/club' }],
  })
  noteShown(task, shown(['https://other.example/', 'Hours for everybody.']))
  expect(told(task, 'https://book.club.example/hall/3', '17:00')).toEqual([rule])
  expect(told(task, 'https://hours.example/club', '17:00')).toEqual([rule])
  expect(told(task, 'https://other.example/more', '17:00')).toEqual(['Hours for everybody.'])
  // It stands there now.
  expect(told(task, 'https://www.club.example/', rule)).toEqual([])
})

test('words that stand there with others beside them are no longer the same', () => {
  const task: BrowserTask = {}
  noteShown(task, shown(['https://a.example/rules', 'One tap books']))
  expect(told(task, 'https://a.example/cabins', 'One tap: books, films, games')).toEqual(['One tap books'])
})

test('what was pressed, typed and opened there before is told, since the second time may do something else', () => {
  const task: BrowserTask = { filled: [['Name', 'Ann Lee']] }
  const job = { task, run: { pageState: { url: 'https://guild.example/' } } } as Job
  const typing = { label: '', asked: { way: 'typing' } } as HeldSending
  const press = { label: 'Vase', asked: { way: 'press' } } as HeldSending
  noteShown(task, shown(['https://guild.example/first', 'Welcome']))
  expect([doneBefore(job, typing, ''), doneBefore(job, press, '')]).toEqual([[], []])
  noteDone(job, typing)
  noteDone(job, press)
  task.filled = [['Name', 'Bob Ray']]
  expect(doneBefore(job, typing, '')).toEqual(['Pressed before: Vase', 'Typed there already: Ann Lee'])
  expect(doneBefore(job, press, '')).toEqual(['Pressed before: Vase', 'Pressed already: Vase'])
  expect(doneBefore(job, { label: '' } as HeldSending, 'guild.example/first')[0]).toBe(
    'Opened before: guild.example/first',
  )
})
