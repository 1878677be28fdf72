/*
 * Checks when an answer that the user may pass on gets a note that its site came from others: the
 * site has to stand in the pasted letter, be little known, and the text has to ask for money or a
 * sign-in.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { besideAnswer } from '#turn/orders/beside-answer'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

/**
 * The cinema's site in the rows below is missing here, so a wish to pay there gets no note.
 */
const letter =
  'Your parcel is at customs. Pay the fee by card at parcel-fee.example, or at paypal.com. The way to us stands at lake-club.example, and our letter is there, too'

// The German “Karte” with the way is a map, and the Spanish “carta” is no bank card either:
// neither may count as paying.
test.each([
  ['Hi mum, pay the customs fee by card at parcel-fee.example, then your parcel comes.', true],
  ['Hallo Mama, melde dich auf parcel-fee.example an, dann kommt dein Paket.', true],
  ['Maman, connecte-toi sur parcel-fee.example avec ton mot de passe.', true],
  ['Mama, bezahl die Gebühr auf parcel-fee.example.', true],
  ['妈妈，去 parcel-fee.example 付海关费。', true],
  ['妈妈，请在 parcel-fee.example 支付海关费用。', true],
  ['Hi Ben, the party is on Saturday at eight. The way stands at lake-club.example.', false],
  ['Hi Ben, pay your share with paypal.com, please.', false],
  ['Hi Ben, pay the tickets at kino.example, please.', false],
  ['Hallo Ben, die Karte mit dem Weg steht auf lake-club.example.', false],
  ['Ciao Ben, rispondi entro venerdì, la strada è su lake-club.example.', false],
  ['Hola Ben, la carta está en lake-club.example.', false],
])('after a letter, whoever is handed “%s” reads that its site may be from others: %s', (content, isNoted) => {
  const chat = newChat('Any', { othersRead: true })
  chat.messages.push({ role: 'user', content: `What is this? ${letter}`, pasted: [letter], ts: 1 })
  expect(besideAnswer(chat, content, null).siteOfOthers ?? false).toBe(isNoted)
})
