/*
 * Checks what a text from an address is taken for: a real page, or a notice that stands in its
 * place. The same words are tried in a long article and in a few lines, as length decides along
 * with wording.
 */
import { expect, test } from 'vitest'
import { pageState88 } from '#rules/pages/page-state'
import { expectQuick } from '../../../tests/support/hostile'

const prose = 'The lakes froze over on Monday night, three weeks earlier than last year. '
/**
 * 74 characters times 40 are about 2960, well above the 1500 from which no notice is looked for.
 */
const article = prose.repeat(40)

test.each([
  [article, 'ok'],
  [`${article} The site asks for a captcha, and access denied is what most see.`, 'ok'],
  [`${article} Please enable JavaScript to see the map.`, 'ok'],
  [`${article} Sign in. Forgot your password? We use cookies.`, 'ok'],
  ['Verify you are human by completing the action below.', 'blocked'],
  ['Just a moment...', 'blocked'],
  ['404 - the page you want was not found', 'error_page'],
  ['This page isn’t available. The link may be broken.', 'error_page'],
  [`${prose} Sign in to go on. Forgot your password?`, 'login_wall'],
  ['We use cookies to give you the best experience. Accept all cookies.', 'consent_wall'],
  ['You need to enable JavaScript to run this app.', 'loading_shell'],
  [`![lake](https://lakes.example/${'a'.repeat(200)}.jpg) [Menu](https://lakes.example/menu)`, 'empty'],
  ['## Lakes', 'ok'],
  ['', 'empty'],
  [prose, 'ok'],
])('%.60s… is %s', (text, state) => {
  // Of the picture and the link only “[Menu]” is left to count, 6 characters and so empty. “##
  // Lakes” is as short, but a heading makes it a page.
  expect(pageState88(text)).toBe(state)
})

test('takes no long time for any text', () => {
  expectQuick(pageState88, ['![a](', '404 '])
})
