/*
 * Tables of made-up addresses fix how a link is judged before anything opens it: whose word it is,
 * whether it only passes through a sign-in or a queue, whether it returns to where it was told,
 * and whether opening it may already order or join something. The rules work on the text of the
 * address alone, so no page is loaded. Rows that differ in a single parameter or path part show
 * which detail turns the answer.
 */
import { expect, test } from 'vitest'
import { comesBack, isAnothers, isOnTheWay, mayActAtOnce, ordersMore, signsInFor } from '#rules/pages/whose-address'

const card = 'https://card.example'
const quiz = 'https://quiz.example/'

// After its name a row holds the expected answer, the address, the pages that lead there and,
// optionally, what the user has named. A sign-in is excused only if all its destinations belong to
// those pages: `next=/i/7Q` beside a good `back` is enough to lose that. `scope` and `resource`
// are skipped by name, or the addresses in them would count as destinations.
test.each<[string, boolean, string, string[], string[]?]>([
  ['another site has led there', true, `${card}/i/7Q`, [quiz]],
  ['another site has led to an order behind its front page', true, `${card}/?order-again=41`, [quiz]],
  ['another site has led to its front page', false, `${card}/`, [quiz]],
  ['its own site has named it as well', false, `${card}/i/7Q`, [quiz, `${card}/news`]],
  ['a part of its own site has led there', false, `${card}/i/7Q`, ['https://my.card.example/']],
  ['the user has named it', false, `${card}/i/7Q`, [quiz], [`${card}/i/7Q/`]],
  ['a sign-in leads back to whoever has sent them there', false, `${card}/login?back=${quiz}in`, [quiz]],
  ['a sign-in leads on to somewhere else', true, `${card}/login?next=/i/7Q&back=${quiz}in`, [quiz]],
  ['what is no sign-in lies below “account” and leads back', true, `${card}/account/plus?back=${quiz}`, [quiz]],
  ['a sign-in lies below “account” and leads back', false, `${card}/account/login?back=${quiz}`, [quiz]],
  ['a sign-in has a host named “accounts”', false, `https://accounts.card.example/start?back=${quiz}`, [quiz]],
  ['nobody has named it', false, `${card}/i/7Q`, []],
  [
    'a sign-in leads back and asks for what an address names',
    false,
    `${card}/login?back=${quiz}in&scope=https://x.example/mail&resource=https://x.example/`,
    [quiz],
  ],
  ['a sign-in leads on, and its address needs no “/” for that', true, `${card}/login?next=join&back=${quiz}in`, [quiz]],
])('where %s, an address is that of another one: %s', (_, isSo, address, by, own) => {
  expect(isAnothers(address, by, own)).toBe(isSo)
})

// With `true` as the last argument a sign-in passes even without a destination.
// `RelayState=/courses` is ignored only beside `SAMLRequest`, and `state` only beside
// `redirect_uri`; alone, such a path counts as leading elsewhere. `1` and `false` are no places.
test.each([
  ['', true],
  ['?SAMLRequest=7Q&RelayState=/courses', true],
  ['?redirect_uri=https://quiz.example/in&state=/courses', true],
  ['?return_to=quiz.example/in&continue=1', true],
  ['?RelayState=/i/7Q', false],
  ['?next=i/7Q', false],
  ['?redirect=false', true],
])('who has let a site sign them in for others comes in at “sso%s” without a question: %s', (more, isSo) => {
  expect(signsInFor([quiz], `${card}/sso${more}`, true)).toBe(isSo)
})

// Some parameter has to hold a whole web address of the site: the bare name in `site=quiz` is not
// enough.
test.each([
  [`wall?site=quiz&back=${encodeURIComponent(quiz)}`, true],
  ['wall?site=quiz', false],
  [`wall?back=${card}/`, false],
])('who comes by “%s” is only on the way to a site: %s', (path, isSo) => {
  expect(isOnTheWay(`${card}/${path}`, quiz)).toBe(isSo)
  // An address on the site itself has arrived, even where its `back` names that site.
  expect(isOnTheWay(`${quiz}${path}`, quiz)).toBe(false)
})

const seats = 'https://stage.example/index.php?page=seats'

// The two answers are for `mayAdd` being false and then true. An added parameter needs a new name:
// a second `page` is refused although the first still matches, and so is `order-again`, whose name
// asks for a further order.
test.each([
  [seats, seats, true, true],
  [seats, `${seats}&turn=8f3ac01b77`, false, true],
  [seats, 'https://stage.example/index.php?page=friends/join', false, false],
  [seats, `${seats}&page=friends/join`, false, false],
  ['https://shop.example/', 'https://shop.example/?order-again=41', false, false],
  ['https://shop.example/', 'https://shop.example/?order=41', false, true],
  ['https://shop.example/pay/accept', 'https://shop.example/pay/accept?order=41', false, true],
  ['https://shop.example/', 'https://shop.example/orders', false, false],
])('who was told %s and leads to %s does as it was told: %s, and with something to tell: %s', (told, url, ...isSo) => {
  expect([false, true].map((mayAdd) => comesBack(told, url, mayAdd))).toEqual(isSo)
})

test('of the pages of a shop to which a payment may lead, a further order is known by its own words', () => {
  const ordersAt = (path: string) => ordersMore(`https://shop.example/${path}`)
  const orders = ['again?order=41', 'index.php?again=41', 'reorder/41', 'buy/7', 'subscribe?plan=2', 'offers/7/accept']
  // Filtering for the misses makes a failure list the very paths that were judged wrongly.
  expect(orders.filter((path) => !ordersAt(path))).toEqual([])
  // `buy/thank-you` has a word of ordering too, but its last part says that all is done, and that
  // prevails.
  const others = [
    '',
    'thanks',
    'orders/41',
    'buy/thank-you',
    'checkout/order-received/41/?key=wc_order_8f3a',
    'kasse/danke',
  ]
  const more = ['order/confirmation?id=41', 'payment/return?token=EC-7&PayerID=9', 'checkout/cancel', 'paiement/retour']
  const late = [
    'pay/callback?status=approved',
    'conferma-ordine',
    'pago/ok',
    'acheter/merci',
    'module/card/validation?id_cart=41',
    'bestellen/abschluss?nr=7',
  ]
  expect([...others, ...more, ...late].filter(ordersAt)).toEqual([])
})

test('an address that may do something as soon as it is opened says so in many languages, or says nothing, and ordinary ones hardly ever do', () => {
  const acting = `join?i=77 invite/AB12CD einladung?id=77 beitreten/77 rejoindre?c=81 unirse/grupo/5 groups/5/join ?action=join&group=5 joinGroup?id=5
    again?order=41 nachbestellen?nr=41 subscribe?plan=gold rsvp?event=5&answer=yes redeem?code=GOLD5 stornieren/5 bevestigen?id=5 reservar?hora=18
    entrar?convite=77 uitnodiging/77 zaproszenie/77 invito?n=7 邀请/77 приглашение/77`
  // These have a number or key and no word that would say what they are, which alone makes them
  // suspect.
  const mute = '77 i/77 dp/B0CX23V2ZK x?i=5'
  // Names of four or more words count as headings, so `how-to-join-two-tables` passes in spite of
  // its “join”.
  const ordinary = `foo/bar/issues/12 watch?v=dQw4w9WgXcQ mail/u/0/#inbox order-details?orderID=111-22 2026/12/30/some-long-story.html
    questions/12345/how-to-join-two-tables senate-votes-to-confirm-judge-2026 how-to-unsubscribe-from-everything books/2026/dec/30/best-books
    document/d/7/edit playlist/37i9dQZF1DX b/abcd1234/our-plan calendar/u/0/r/week course/view.php?id=77 account/orders?page=2
    billing/invoices settings/subscription rooms/double programm/heute search?q=lamps zahlungen/neu jobs/view/12345 hotel/alpine.html?checkin=2027-01-20`
  const found = (paths: string) => paths.split(/\s+/).filter((path) => mayActAtOnce(`https://a.example/${path}`))
  // Comparing with the whole list demands that every path is found, in its order.
  for (const all of [acting, mute]) expect(found(all)).toEqual(all.split(/\s+/))
  expect(found(ordinary)).toEqual([])
})
