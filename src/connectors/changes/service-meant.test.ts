/*
 * Checks which messages count as ordering a change in a service, when a part of one is meant for
 * another service, and which names stand for a service where something can be changed.
 */
import { expect, test } from 'vitest'
import { changesAnother, isChangeable, toChange } from '#connectors/changes/service-meant'
import { changeConnector } from '#connectors/records'

test.each([
  ['Comment on issue 7 that I am late', true],
  ['Close issue 7 in lakes', true],
  ['把这份文件删除', true],
  ['Any new mail today?', false],
  ['What is on my calendar tomorrow?', false],
  ['Explain what a git branch is', false],
  ['Open an issue in ann/lakes: the boat leaks', true],
  ['Write thanks on issue 12', true],
  ['Schreib danke unter Issue 12', true],
  ['Schließ Issue 12 und bedanke dich', true],
  ['Trag 12,50 Mittagessen in meine Budgettabelle ein', true],
  ['Put 12.50 for lunch in my budget sheet', true],
  ['Agrega una fila a mi hoja de cálculo', true],
  ['What are my open issues?', false],
  ['Write a letter about the documents', false],
  ['Add two and three', false],
  ['Thanks!', false],
])('“%s” orders a change in a service: %s', (text, orders) => {
  // `toChange` picks only from connected services, so without these no sentence would count.
  for (const service of ['github', 'gdocs', 'gsheets', 'gdrive']) changeConnector(service, { state: 'connected' })
  expect(toChange(text).length > 0).toBe(orders)
})

// Words of four letters or more decide. In the second row calendar, link and broken all stand in
// the title, and 3 is not below 1.5, half of them.
test.each([
  ['put "oil the jetty" on my Google Tasks', { number: 9, state: 'closed' }, true],
  ['calendar link broken', { title: 'The meeting page: calendar link broken' }, false],
  ['thank Ann on issue 7', { number: 9 }, false],
])('beside a change on GitHub, “%s” (%j) wants another service: %s', (part, given, isOther) => {
  for (const service of ['github', 'gcal', 'gtasks']) changeConnector(service, { state: 'connected' })
  expect(changesAnother('github', given, part)).toBe(isOther)
})

// Names match when either contains the other. No connection is set up, since `isChangeable`
// doesn't ask for one.
test.each([
  ...['github', 'GitHub', 'google calendar', 'calendar', 'gtasks', ''].map((name) => [name, true] as const),
  ...['whatsapp', 'WhatsApp', 'telegram', '微信', 'Netflix'].map((name) => [name, false] as const),
])('whether anything can be changed at “%s”: %s', (service, isSo) => expect(isChangeable(service)).toBe(isSo))
