/*
 * Hands expectQuick one callback for each way a text can reach a reader: as the whole input,
 * behind words such as “as ” or “We use cookies ”, and as the text of an element.
 */
import { test } from 'vitest'
import { datesIn } from '#rules/pages/calendar-days'
import { cookieWall } from '#rules/pages/cookie-walls'
import { pricesIn } from '#rules/pages/costs'
import { userBeside } from '#rules/pages/said-login'
import { expectQuick } from '../../../tests/support/hostile'

const url = 'https://shop.example/'

test('no page can keep the assistant busy with its text', () => {
  expectQuick((text) => cookieWall({ text: `We use cookies ${text}`, elements: [{ text: 'Accept all' }, { text }] }))
  expectQuick((text) => pricesIn({ url, text }, 'Buy'))
  expectQuick(userBeside)
  expectQuick((text) => userBeside(`as ${text}`))
  expectQuick(datesIn)
})
