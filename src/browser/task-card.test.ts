/*
 * Checks what the card of a browser task or page says: first the bare status, then the drawn
 * markup. The later tests paint the card into a loose element and read its text, so they cover
 * wording and order, not looks.
 */
import { expect, test } from 'vitest'
import { lv102 } from '#browser/live/record'
import { noteSite } from '#browser/task/sites'
import { cardHtml27, statusOf27 } from '#browser/task-card'
import type { BrowserTask, OpenedBrowser } from '#chats/browser-cards'
import type { Message } from '#core/records'
import { paint } from '#kit/markup'

const opened = (state: OpenedBrowser['state']): OpenedBrowser => ({ url: 'https://shop.example/', state })

// The finished task has both a completed status and ended set, and still reads "Done": the status
// is looked at before the closing. The waiting task has the line "Reading", which its fixed
// wording passes over.
test.each<[string, BrowserTask | null, OpenedBrowser | null, string]>([
  ['a page that is open', null, opened('live'), 'working: Open now'],
  ['one that has ended', null, opened('ended'), 'closed: Session ended — tap Open browser to visit again'],
  ['one that did not open', null, opened('failed'), 'failed: Could not open just now'],
  ['a task that waits', { status: 'needs-you', lines: ['Reading'] }, null, 'waiting: Waiting for you'],
  ['a finished task that was closed', { status: 'completed', ended: true }, null, 'completed: Done'],
  ['a task that was stopped', { status: 'cancelled', ended: true }, null, 'stopped: Browser closed'],
  ['a new task', { status: 'working' }, null, 'connecting: Opening the browser…'],
])('%s', (_, task, page, expected) => {
  const { key, activity } = statusOf27(task, page)
  expect(`${key}: ${activity}`).toBe(expected)
})

test('a page is live only as long as it is open, whatever the saved message says', () => {
  const message = { role: 'assistant', content: '', ts: 1, id: 'm1', lvCard2: opened('live') } as Message
  expect(cardHtml27(message)!.text).toContain('Session ended')
  // A copy is enough to make the card live, so the page is matched by what the message holds and
  // not by being the same object.
  lv102.cardMsg = { ...message }
  expect(cardHtml27(message)!.text).toContain('Open now')
  // The record is shared by the whole module, so a message left here would count as open in the
  // tests that follow.
  lv102.cardMsg = null
})

test('the card of a page is in the language of its chat, from its title to its button', () => {
  const words = { title: 'Navegador', open: 'Abrir navegador', now: 'Abierto', ended: 'La página está cerrada.' }
  const card = { role: 'assistant', content: '', ts: 1, id: 'm1', lvCard2: { ...opened('live'), words } } as Message
  // This task carries no words of its own, unlike the page above, so its title has to come from
  // the task itself.
  const lvTask = { instruction: 'Reserva una mesa para mañana', status: 'working' }
  const task = { role: 'assistant', content: '', ts: 1, id: 'm1', lvTask } as Message
  const titles = [card, task].map((message) => {
    const place = document.createElement('div')
    paint(place, cardHtml27(message)!)
    return place.querySelector('.bw-card-title')!.textContent!.trim()
  })
  expect(titles).toEqual(['Navegador', 'Navegador'])
})

test('a task through several sites shows how far it has come', () => {
  const urls170 = ['https://one.example/', 'https://two.example/', 'https://three.example/']
  const task: BrowserTask = { jobId107: 'job107-a-1', status: 'working', urls170 }
  noteSite(task, 'https://www.one.example/lamps')
  noteSite(task, 'https://else.example/')
  task.failedUrls170 = ['https://three.example/']
  const shown = () => {
    const place = document.createElement('div')
    paint(place, cardHtml27({ role: 'assistant', content: '', ts: 1, id: 'm1', lvTask: task })!)
    return Array.from(place.querySelectorAll('li'), ({ textContent }) => textContent!.replace(/\s+/g, ' ').trim())
  }
  expect(shown()).toEqual(['one.example Opened', 'two.example Opening…', 'three.example Couldn’t open'])
  task.status = 'partly'
  // Once the task is over, a site it never reached keeps its name and loses "Opening…".
  expect(shown()[1]).toBe('two.example')
  // Tabs in the user's own Chrome, which have no run.
  Object.assign(task, { jobId107: undefined, mcMode19: true, completedUrls170: urls170.slice(0, 2) })
  // Without a job the card for the user's own Chrome draws the rows too, and two.example now
  // counts as opened from the completed addresses.
  expect(shown()).toEqual(['one.example Opened', 'two.example Opened', 'three.example Couldn’t open'])
})
