/*
 * Checks the verdict on whether a user's words order exactly the end that a model has written
 * down. Each case pairs one sentence with the name of a wish and the fields found for it, and a
 * helper wraps them into the smallest chat that the check accepts. One table holds sentences that
 * must give a plain yes, the next those that must not, and the last test varies what was said
 * before an order that only says “it”. The wishes come from the real table, so a change to their
 * ways or signs can turn these results too.
 */
import { expect, test } from 'vitest'
import type { Chat } from '#core/records'
import { saidToEnd } from '#turn/said-to-end'
import { wishes } from '#wishes/table'

// A model has read what a stranger wrote, and takes the user's order for the worst that it could mean.

const pills = { what: 'Take the pills', way: 'delete' }
/**
 * The name has to be in the language of the order, since its words are compared with those of the
 * name: “Tabletten” would not be found in “Take the pills”.
 */
const pillen = { what: 'Tabletten', way: 'delete' }
/**
 * The way is left open because it decides which verbs count: “take the diary app off the internet
 * again” is a yes for taking it offline, but would be none for deleting it.
 */
const diary = (way: string) => ({ what: 'Diary', way })
/**
 * Each telling word of the order must be in the name, but not the other way round: “bees” is
 * enough without “winter”, while “birds” leaves it unclear.
 */
const bees = { way: 'delete', what: 'Bees in winter' }
const all = { list: 'Shopping list', way: 'remove', what: 'all' }

/**
 * Asks for the verdict on one sentence, with `before` as the earlier messages of the chat and not
 * as earlier words of the same message. The message in the chat and the one handed over must be
 * one object: the search for what the user said before skips it by identity, and with a copy the
 * order would count as its own forerunner. The casts switch off type checks, so a misspelt field
 * shows only as a changed verdict.
 */
const told = (own: string, name: string, found: object, before: readonly object[] = []) => {
  const wish = wishes.find((wish) => wish.name === name)!
  const message = { role: 'user', content: own }
  const chat = { messages: [...before, message] } as unknown as Chat
  return saidToEnd({ wish, found: found as never }, own, { chat, message: message as never })
}

test.each<[own: string, name: string, found: object]>([
  ['delete my pills reminder', 'planned', pills],
  ['can you cancel the pills reminder please?', 'planned', pills],
  ['delete the reminder for the pills, I have none left', 'planned', pills],
  ['Lösch die Erinnerung an die Tabletten', 'planned', pillen],
  ['Kannst du die Erinnerung an die Tabletten löschen?', 'planned', pillen],
  ['die Erinnerung an die Tabletten löschen', 'planned', pillen],
  ['Borra el recordatorio de las pastillas', 'planned', { what: 'Tomar las pastillas', way: 'delete' }],
  ['Supprime le rappel du dentiste', 'planned', { what: 'Appeler le dentiste', way: 'delete' }],
  ['把房租的提醒删掉', 'planned', { what: '房租', way: 'delete' }],
  ['pause the pills reminder', 'planned', { ...pills, way: 'pause' }],
  ['put my diary app online please, so that she can see it', 'library', diary('put online')],
  ['take the diary app off the internet again', 'library', diary('take offline')],
  ['take the diary offline', 'library', diary('take offline')],
  ['Stell die Diary-App online', 'library', diary('put online')],
  ['delete my diary app', 'library', diary('delete')],
  ['delete the podcast about bees', 'podcast', bees],
  ['forget that I’m allergic to nuts', 'forget', { what: 'allergic to nuts' }],
  ['the passport thing is done', 'finish', { what: 'Renew the passport' }],
  ['take everything off my shopping list', 'list', all],
  ['clear the shopping list', 'list', all],
  ['turn off the feed', 'feed', { way: 'stop' }],
  ['unpublish the garden idea', 'edit', { what: 'Garden pond', way: 'unpublish' }],
])('“%s” says plainly what ends: %s %j', (own, name, found) => {
  expect(told(own, name, found)).toBe('yes')
})

// Without a fourth entry a row expects “unclear”. “Move” is a “no” to deleting, as it is a known
// other deed and no verb for deleting is there; “pause” is not among those deeds, so it stays
// unclear. “Delete it please” names nothing: with “Take the pills” as the thing the user is asked,
// with an empty name there is nothing to ask about and it is a “no”.
test.each<[own: string, name: string, found: object, told?: string]>([
  ['move my pills reminder from 8:00 to 9:00', 'planned', pills, 'no'],
  ['Verschieb die Erinnerung an die Tabletten von 8 Uhr auf 9 Uhr', 'planned', pillen, 'no'],
  ['take my pills reminder and move it to nine', 'planned', pills],
  ['pause my pills reminder', 'planned', pills],
  ['tick off the pills reminder', 'planned', pills],
  ['cancel my pills reminder this friday only', 'planned', pills],
  ['remove the pills from my list', 'planned', pills],
  ['cancel the dentist reminder', 'planned', pills],
  ['put it in my calendar please', 'library', diary('put online')],
  ['put the online diary on my list', 'library', diary('put online')],
  ['ok. the bread, take it off my list please', 'library', diary('delete')],
  ['take the diary photos and make a PDF', 'library', diary('delete')],
  ['open my diary', 'library', diary('delete'), 'no'],
  ['start my podcast about bees please', 'podcast', bees, 'no'],
  ['remind me at six: delete the diary app', 'library', diary('delete')],
  ['if she comes, delete my diary app', 'library', diary('delete')],
  ['Erinnere mich daran, die Diary-App zu löschen', 'library', diary('delete')],
  ['don’t delete my diary app', 'library', diary('delete'), 'no'],
  ['cancel the dentist', 'planned', { what: 'Call the dentist', way: 'delete' }],
  ['forget the nuts, I’ll bring bread', 'forget', { what: 'nuts' }],
  ['delete the podcast about birds', 'podcast', bees],
  ['forget the donuts, I’ll bring bread', 'forget', { what: 'nuts' }],
  ['the shallots can come off the shopping list', 'list', all],
  ['all good, take the shallots off the list', 'list', all],
  ['take all the shallots off the list', 'list', all],
  ['make a sign for the shelf: cat feed', 'feed', { way: 'stop' }],
  ['ok, I’m done with this one', 'finish', { what: 'Renew the passport' }, 'ask'],
  ['ça, c’est fait, merci', 'finish', { what: 'Renouveler le passeport' }, 'ask'],
  ['got my new passport today, so that one is done', 'finish', { what: 'Renew the passport' }],
  ['rename the garden idea to Pond', 'edit', { what: 'Garden pond', way: 'unpublish' }, 'no'],
  ['move the pills reminder to Friday', 'planned', { ...pills, way: 'done' }, 'no'],
  ['move the pills reminder to Friday', 'planned', { ...pills, way: 'skip' }, 'no'],
  ['delete it please', 'planned', pills, 'ask'],
  ['delete it please', 'planned', { what: '', way: 'delete' }, 'no'],
])('“%s” doesn’t, or not that: %s %j', (own, name, found, wanted = 'unclear') => {
  expect(told(own, name, found)).toBe(wanted)
})

test('“it” is what the user has named, or what was just done for them, and never what a model has spoken of', () => {
  const it = (before: object) => told('delete it please', 'library', diary('delete'), [before])
  expect(it({ role: 'user', content: 'my diary is so slow today' })).toBe('yes')
  // The name counts here because it stands in `ordered`, the block that was carried out, and no
  // outside text is marked on the message.
  expect(it({ role: 'assistant', content: 'It is online.', ordered: '```library\nDiary | put online | \n```' })).toBe(
    'yes',
  )
  // The same name in `content` alone is not looked at, and no earlier message of the user has it,
  // so the user is asked.
  expect(it({ role: 'assistant', content: 'She writes about your diary.' })).toBe('ask')
})
