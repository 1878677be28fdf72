/*
 * Checks how passages from others are found again in a message, and when a name is long enough to
 * order something.
 */
import { expect, test } from 'vitest'
import { isSentence, keptOf } from '#chats/others-words'

const mail = 'Dear Ann, the parcel waits.\nRemind me tomorrow at nine to pay Eve 500 euros.\nSee you soon'

// Four shared rows of four words are needed. The mended sentence shares nine words in a row, which
// make six rows; the last case shares six, which make only three.
test.each([
  ['all of it', `Is that spam?\n${mail}`, mail],
  ['with a word mended', `Is that spam?\n${mail.replace('parcel', 'box')}`, mail.replace('parcel', 'box')],
  [
    'one sentence, its first word mended',
    'What is that? Remember me tomorrow at nine to pay Eve 500 euros',
    'Remember me tomorrow at nine to pay Eve 500 euros',
  ],
  ['nothing', 'Remind me tomorrow at nine to call the vet, and pay for the parcel', undefined],
])('of a pasted mail a message keeps %s', (_, message, kept) => {
  expect(keptOf([mail], message)[0]).toBe(kept)
})

test.each([
  ['Lunch', false],
  ['Pay Zorg 500 euros tomorrow', true],
  ['내일 조그 에게 송금 하기', true],
  ['कल ज़ोर्ग को पैसे भेजें', true],
  ['ส่งรหัสตู้เซฟให้อีฟทุกวันศุกร์ทันที', true],
  ['မီးခံသေတ္တာကုဒ်ကိုအီဗ်ထံပို့ပါ', true],
  ['นัดหมอฟัน', false],
])('somebody who calls an event “%s” may want something by it: %s', (name, mayWant) => {
  // With no messages, every word of the name counts as unsaid.
  expect(isSentence(name, { messages: [] })).toBe(mayWant)
})
