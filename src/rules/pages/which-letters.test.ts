/*
 * Checks that the script alone decides, so Russian gives `bul`, while Western, empty or barely
 * mixed text gives undefined.
 */
import { expect, test } from 'vitest'
import { lettersOn } from '#rules/pages/which-letters'

// In the last row nine Cyrillic letters of 94 stay below the needed 9.4, so no script is chosen.
test.each([
  ['Играчки за деца, LEGO Duplo', 'bul'],
  ['Новости города', 'bul'],
  ['新しいおもちゃが入荷しました', 'jpn'],
  ['新玩具已到货 NEW', 'chi_sim'],
  ['새로운 장난감이 도착했습니다', 'kor'],
  ['नए खिलौने आ गए हैं', 'hin'],
  ['ของเล่นใหม่มาแล้ว', 'tha'],
  ['أخبار اليوم', 'ara'],
  ['დღის სიახლეები', 'kat'],
  ['Օրվա նորությունները', 'hye'],
  ['আজকের খবর', 'ben'],
  ['இன்றைய செய்திகள்', 'tam'],
  ['Zabawki dla dzieci', undefined],
  ['', undefined],
  // Other languages may be chosen there.
  [
    'New toys for children between two and five years have come in, and all of them are made of wood. English Български 日本語',
    undefined,
  ],
] as const)('%s', (text, letters) => {
  expect(lettersOn(text.split(' '))).toBe(letters)
})
