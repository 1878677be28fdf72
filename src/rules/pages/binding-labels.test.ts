/*
 * Labels of buttons in many languages are sorted by what a press does for good: buy, delete or
 * send. The first table expects a binding for its labels, and the second test expects null for
 * everyday controls and for a long sentence. Together they hold the word patterns from both sides,
 * so a word added to one of them must pass both.
 */
import { expect, test } from 'vitest'
import { type Binding, bindingOf } from '#rules/pages/binding-labels'

test.each<[Binding, string[]]>([
  [
    'buy',
    [
      'Place order',
      'Buy now',
      'PAY €12.00',
      'Complete purchase',
      'Proceed to checkout',
      'Checkout',
      'Subscribe',
      'Book now',
    ],
  ],
  [
    'buy',
    [
      'Jetzt kaufen',
      'Zahlungspflichtig bestellen',
      'Zur Kasse',
      'Comprar ahora',
      'Pagar',
      'Réserver',
      '立即购买',
      '提交并支付',
      '購入する',
    ],
  ],
  ['delete', ['Delete account', 'Cancel subscription', 'Konto löschen', 'Eliminar', '删除', 'Abo kündigen']],
  [
    'send',
    [
      'Send',
      'Submit form',
      'Post',
      'Sign up',
      'Create account',
      'Absenden',
      'Bestätigen',
      'Enviar',
      '提交',
      '发送',
      '送信',
    ],
  ],
])('what can only be done once: %s', (binding, labels) => {
  // Pairing the label with its result makes a failure show which label went wrong.
  expect(labels.map((label) => [label, bindingOf(label)])).toEqual(labels.map((label) => [label, binding]))
})

test('everyday controls need no yes', () => {
  // Many of these contain a binding word inside a longer one, such as "Poster", "Resend policy"
  // and "Bookshelf", and pass because no letter may touch the match.
  const plain = `Next|Back|Continue|Search|Menu|Home|Log in|Sign in|Add to cart|Add to basket|View cart|Show more|Read more|Details|Filter|Sort by price|Reject all|Reject|Close|Cancel|Details|
    Payment methods|Postal code|Sender|Booking help|Orders|My orders|Buyer protection|Books|Bookshelf|Poster|Resend policy|Recipes|Contact|About us|Downloads|English|Weiter|Zurück|Suche|In den Warenkorb|
    Warenkorb|Mehr anzeigen|Ablehnen|Nur notwendige|Kontakt|Impressum|Siguiente|Buscar|Añadir al carrito|Ver más|Rechazar|Suivant|Rechercher|Ajouter au panier|下一步|搜索|加入购物车|返回|更多|次へ|検索|Name|E-mail|Red|Size 42`
  // The list runs over several lines, so the labels after a break start with spaces.
  const labels = plain.split('|').map((label) => label.trim())
  expect(labels.filter((label) => bindingOf(label))).toEqual([])
  // It holds both "send" and "pay"; its length of more than 60 characters is what makes it null.
  expect(bindingOf('How to send a parcel abroad and what you should pay attention to when you do so')).toBe(null)
})
