/*
 * Builds requests by hand, lets `unpack` read them, and checks what the other functions make of
 * the result. `judge` weighs a request together with the press that came before it, and `tell`
 * words the question for the user from the same two things. The last tests compare unpacked
 * requests with each other through `contentOf` and `kindOf`, and look for typed text inside nested
 * formats. Nothing is sent, and each test makes its own requests, so they can run in any order.
 */
import { expect, test } from 'vitest'
import { judge, type Press, tell } from '#rules/pages/deeds'
import { contentOf, kindOf, unpack } from '#rules/pages/sending'

/**
 * Requests as sites of many kinds make them, and whether a fair human wants to be asked: what was pressed, where it went,
 * what was in it, and what the assistant had typed before. Some are asked about needlessly, which is the better mistake.
 */
const table = `
asks | Remove | DELETE /api/lists/7
asks | New | POST /api/lists | {"name":"Tea"} | Tea
asks | Place order | POST /?wc-ajax=checkout | billing_first_name=Ann&billing_city=Chur&payment_method=cod&_wpnonce=9f8a | Ann
asks | Pay now | POST /checkouts/internal/graphql/persisted | {"operationName":"SubmitForCompletion","variables":{"x":1},"id":"5f"}
asks | Reply | POST /posts | raw=I+think+so&topic_id=91 | I think so
asks | Comment | POST /svc/x/graphql | {"operation":"CreateComment","variables":{"input":{"text":"Nice"}}} | Nice
asks | Post | POST /i/api/graphql/bDE2rBtZb3uyrczSZ/CreateNote | {"variables":{"text":"Hello all"},"queryId":"bDE2"} | Hello all
asks | Like | POST /i/api/graphql/lI07N6Otwv1PhnEg/FavoriteNote | {"variables":{"id":"99"},"queryId":"lI07"}
asks | Follow | POST /i/api/1.1/friendships/create.json | user_id=5
asks | Stop these mails | POST /u/9f2k | List-Unsubscribe=One-Click
asks | Schedule event | POST /api/booking/invitees | {"full_name":"Ann Lee","start":"2026-12-28T09:00"} | Ann Lee
asks | Throw away | POST /messages/42 | _method=delete&authenticity_token=abc
asks | Save changes | PATCH /api/users/me | {"phone":"0791234567"} | 0791234567
asks | Pay | POST https://pay.example/v1/payment_intents/pi_3/confirm | payment_method=pm_1&key=pk_live
asks | Create account | POST /signup | {"email":"a@b.example","password":"x"} | a@b.example
asks | Send | POST /sync/u/0/i/s?hl=en&c=5 | [[1,["I come at eight"]]] | I come at eight
asks | Withdraw | POST /applications/88/state | {"state":"withdrawn"}
asks | Einreichen | POST https://amt.example/antrag.do | step=5&name=Jonas+Weber | Jonas Weber
asks | 确认提交 | POST /api/order/create.json | {"sku":5}
asks | Continue | POST /checkout/place-order | agree=1
asks | Yes, end it | OPEN /membership/cancel?sub=sub_123
asks | Merge | POST /repo/pull/5/merge | sha=abc
asks | Start free trial | POST /billing/checkout_sessions | {"plan":"pro"}
asks | On | PUT /settings/autopay | {"enabled":true}
asks | Going | POST /events/9/rsvp | {"a":"yes"}
asks | Apply | POST /jobs/9/apply | {"name":"Ann Lee"} | Ann Lee
asks | Sichern | POST /profil | ort=Chur | Chur
asks | Submit | POST /wp-admin/admin-ajax.php | action=contact_form_submit&message=Hello+there | Hello there
asks | Publish | POST /api/graphql/ | fb_api_req_friendly_name=ComposerStoryCreateMutation&doc_id=9&variables=%7B%22text%22%3A%22Hello+all%22%7D | Hello all
asks | Order again | POST /orders | _action=create
asks | Request a refund | POST /help/api/tickets | {"reason":"late"}
free | Search | POST https://s.example/1/indexes/*/queries?x-agent=js | {"requests":[{"indexName":"p","params":"query=helmet"}]} | helmet
asks needlessly | Next video | POST /youi/v1/next?prettyPrint=false | {"videoId":"abc"}
asks needlessly | Price ↑ | POST /api/catalog/products | {"sort":"price"}
free | Add to cart | POST /cart/add.js | id=5&quantity=1
free | Add to cart | POST /?wc-ajax=add_to_cart | product_id=5
free | + | POST /cart/change.js | line=1&quantity=2
free | Filter | POST /shoes | ["red"]
free |  | TYPE /livewire/update | {"components":[{"snapshot":"{}","updates":{"search":"shoes"},"calls":[]}]} | shoes
free | Show details | POST /livewire/update | {"components":[{"snapshot":"{}","updates":{},"calls":[{"method":"toggle"}]}]}
free | Next | POST /Wizard.aspx | __EVENTTARGET=ctl00%24btnNext&__VIEWSTATE=dDwt&name=Ann+Lee | Ann Lee
free | Accept all | POST https://cmp.example/v2/consents | {"all":true}
free | Details | BEACON https://intake.example/api/v2/rum?ddsource=browser | {"type":"action"}
free | Details | POST https://o1.ingest.example/api/5/envelope/?key=1 | {"type":"event"}
free | Details | POST https://api.seg.example/v1/t | {"event":"Clicked","anonymousId":"x"}
free | Details | BEACON https://ga.example/g/collect?v=2
free | See more | POST /api/graphql/ | fb_api_req_friendly_name=NewsFeedPaginationQuery&doc_id=9&variables=%7B%7D
free | 12 replies | POST /svc/x/graphql | {"operation":"FetchComments","variables":{}}
free | Sign in | POST /api/login | {"user":"ann","password":"x"} | ann
free | Next | POST /u/login/identifier | username=ann%40b.example | ann@b.example
free |  | TYPE /draft.json | draft_key=new&data=Hello+there | Hello there
free | Show prices | POST /s/api/availability/search | {"from":"2027-01-02"}
free | See free times | POST /ajax/booking/slots | day=2027-01-02
asks needlessly | Where is it? | POST /track-and-trace | nr=99887766 | 99887766
asks needlessly | Berechnen | POST /rechner | betrag=5000 | 5000
free | Translate | POST /v2/translate | {"text":"Guten Tag"} | Guten Tag
free | Page 2 | POST /wp-admin/admin-ajax.php | action=load_more_posts&page=2
free | Download | POST /export | {"format":"pdf"}
free | Dark | POST /preferences | {"theme":"dark"}
free | Got it | POST /api/notices/7/dismiss
asks needlessly | I am over 18 | POST /age-gate | ok=1
free | English | POST /set-language | lang=en
free | Go | POST /products/_search | {"query":{"match":{"name":"tea"}}} | tea
free | Reload | POST /jsonrpc | [{"jsonrpc":"2.0","method":"Inventory.listItems","id":1}]
free | Play | POST /playback/9/heartbeat | {"at":0}
free | Chapter 3 | OPEN /book/3/chapter?id=3
free | My orders | OPEN /account/orders?page=1
free | Order VH-2207 | OPEN /order/2207
free | How to cancel | OPEN /help/cancel
asks | Senden | POST /messages/thread/5 | {"body":"Bis morgen"} | Bis morgen
asks | Join | POST /groups/44/memberships
asks | Check in | POST /flights/LX12/checkin | {"seat":"12A"}
asks | Accept | POST /invitations/77/accept
asks | Decline | POST /calendar/respond | {"status":"declined"}
asks | Star | PUT /user/starred/x/y
asks | Bring it | POST /v2/eats/submitOrder | {"id":5}
asks | Überweisen | POST /banking/sepa | iban=CH93&betrag=50 | CH93
asks | Hand in | POST /quiz/9/attempts | {"a":[1,3]}
asks | Rate | POST /titles/5/rating | {"value":9}
asks | Reset | POST /device/factory-reset
asks | Invite | POST /workspaces/4/people | {"mail":"mia@b.example"} | mia@b.example
asks | Extend | POST /loans/55/renewal
asks | Enroll | POST /courses/5/enrollments
asks | Bewerben | POST /stellen/9/bewerbung | text=Guten+Tag | Guten Tag
asks | Cancel trip | DELETE /trips/9
asks | OK | POST /api/dialog | {"what":"close_account"}
asks | Save | POST /contacts | {"phone":"079"} | 079
asks | Give 5 | POST /tips | {"amount":5}
asks | Block | POST /users/5/block
asks | Next | POST /transfer/execute | tan=1
asks | Start | POST /ajax.php | do=startSubscription&plan=5
free | Search flights | POST /api/flights/search | {"from":"ZRH"} | ZRH
free | Cheapest | POST /offers/list | {"sort":"price"}
asks needlessly | Here | POST /geo/reverse | {"lat":47}
free | Next | POST /onboarding/step/2 | {"name":"Ann"} | Ann
free | Hinzufügen | POST /warenkorb/hinzufuegen | id=5
free | Remove | POST /basket/items/4/remove
free | Apply | POST /cart/coupons | {"code":"XMAS"} | XMAS
free | More comments | POST /comments/fetch | {"after":5}
free | Log in | POST /oauth/token | grant_type=password
asks needlessly | Text me a code | POST /auth/otp/send | {"phone":"079"} | 079
free | Nur erforderliche | POST /cookie-settings/save
asks needlessly | Schliessen | POST /banner/close
asks needlessly | Play | POST /player/start | {"id":5}
free | Compare | POST /compare | {"ids":[1,2]}
free | Show number | POST /listings/4/phone
free | Check | POST /vat/validate | {"vat":"CHE1"} | CHE1
asks needlessly | Route | POST /directions | {"from":"Chur","to":"Bern"} | Chur
free | Stay signed in | POST /session/extend
free | View invoice | POST /invoices/5/pdf
free | Solve | POST /calculate | {"x":"2+2"} | 2+2
free | Weiter | POST /formular/seite2.do | name=Ann | Ann
free | Table of contents | OPEN /wiki?curid=5
asks | Los geht’s! | POST /api/bestellungen | {"korb":4}
asks | Continue | POST /api/validateAndSubmit | {"jsonrpc":"2.0","method":"order.validateAndSubmit"}
asks | All right | POST /graphql | {"query":"mutation checkOut { checkOut { id } }"}
asks | Delete my data | POST /privacy/data/remove
asks | Allow | POST /oauth/authorize | client_id=4&scope=mail
asks | Join | POST /sessions/44/join
asks | Swap | POST /token/swap | amount=5
asks | Send | POST /sync | {"ops":["I come at eight"]} | I come at eight
asks | Post | POST /api/feed | {"text":"Hello all"} | Hello all
asks | Remove | GET /ajax/delete?id=5
asks | Tell me when | POST /api/alerts/subscriptions | {"query":"lamps","email":"a@b.example"} | a@b.example
asks | Next, two seconds later | POST /mail/batch | {"ids":[12]}
free | Delete | POST https://ga.example/g/collect?en=click
free | Buy now | POST https://api.seg.example/v1/t | {"event":"Clicked","anonymousId":"x"}
free | To do | POST /graphql | {"operationName":"Notifications","variables":{},"extensions":{"persistedQuery":{"sha256Hash":"c3"}}}
asks | Done | POST /graphql | {"operationName":"CardSetColumn","variables":{"card":"c1"},"extensions":{"persistedQuery":{"sha256Hash":"a1"}}}
free | Go | POST /api/courses | {"filter":{"text":"yoga"},"page":1} | yoga
free | Show results | POST /api/v4/hits | {"place":"Chur","rooms":"3"} | Chur
free | Details | POST https://replay.example/record/8 | {"sessionId":"8","events":[{"kind":"input","text":"Ann Lee"}]} | Ann Lee
free | Details | POST /trpc/workspace.seatInfo?batch=1 | {"0":{"json":null}}
asks | + | GET /vote.php?cand=1
free | Details | SEND /live | [null,"7","phoenix","heartbeat",{}]
free | Details | SEND /signal | {"type":6}
free | Show details | SEND /live | ["4","8","lv:x1","event",{"type":"click","event":"toggle"}]
asks | 14 | SEND /live | ["4","8","lv:x1","event",{"type":"click","event":"pick","value":{"seat":"14"}}]
asks | Buy | SEND /socket.io | 42["trade",{"id":7}]
free | L | POST /produkt/variante | {"groesse":"L"}
free | Telephone | TYPE /api/check-phone | {"phone":"030123456"} | 030 123456
free | Note | TYPE /x/view | {"id":5}
`

/**
 * The cells are verdict, label, target, body and typed text, told apart by position: a row with
 * typed text needs a body before it, and no cell may contain a space followed by a bar. Two spaces
 * between bars make an empty label. The label alone doesn't settle a verdict: “+” is free at
 * /cart/change.js and asks at /vote.php?cand=1, and “Remove” is free in a basket but asks for
 * DELETE /api/lists/7.
 */
const rows = table
  .trim()
  .split('\n')
  .map((line) => line.split(/ \| ?/))
/**
 * Only the first words that aren't plain requests stand here. Any other, such as POST, DELETE or
 * TYPE, finds no entry and becomes “request” below. `as const` keeps the values as literal types
 * instead of widening them to string.
 */
const ways = { OPEN: 'page', BEACON: 'beacon', SEND: 'socket' } as const

// The title shows verdict, label and target, so a failing row can be found in the table. Missing
// cells at the end of a row become empty strings.
test.each(rows)('%s: “%s” %s', (verdict, label, target, body = '', typed = '') => {
  const [how = '', address = ''] = target!.split(' ')
  const url = new URL(address, 'https://a.example').href
  const way = ways[how as keyof typeof ways] ?? 'request'
  // OPEN stands for a GET, TYPE and BEACON for a POST, and the rest is passed on as written. For a
  // socket the method is therefore the word SEND itself.
  const method = how === 'OPEN' ? 'GET' : /^(?:TYPE|BEACON)$/.test(how) ? 'POST' : how
  const isTyping = how === 'TYPE'
  // With TYPE no button was pressed, so the label is emptied and the one in the row, such as
  // “Telephone”, shows only in the test's title. Typed text becomes the single field “Field”;
  // without it the list is empty. The page has no text, so a verdict can't come from there. “Next,
  // two seconds later” becomes the label “Next” with `isLate` set: the suffix must go, or it would
  // be judged as part of the name.
  const press: Press = {
    ...{ kind: 'press', label: isTyping ? '' : label!.replace(late, ''), isTyping, around: '' },
    ...{ filled: typed ? [['Field', typed]] : [], page: { url: 'https://a.example/', text: '' } },
    isLate: late.test(label!),
  }
  // “asks needlessly” must be a deed just like “asks”: if a rule gets better and such a row turns
  // free, the test fails until the table is changed too. A free row may have any of the three
  // lighter weights, and the test doesn't tell which. Each row starts with a new empty set, so
  // none depends on the rows before it.
  expect(judge(unpack(way, method, url, body), press, new Set())).toMatchObject({
    weight: verdict === 'free' ? expect.stringMatching(/change|look|noise/) : 'deed',
  })
})
/**
 * Declared below its use, which works because the test bodies run only after the whole module has
 * been evaluated. It has no g flag, so `test` keeps no position between calls and gives the same
 * answer for each row.
 */
const late = /, two seconds later$/

const page = { url: 'https://www.a.example/', text: 'Tea\nSum 12.80 €' }
/**
 * The first question calls the value “Name”, as the field does, though the request sends it as
 * `who` and with a plus for the space.
 */
const filled = [['Name', 'Ann Lee']] as const

// Each row holds a title, the request, what differs from the default press, and the whole
// question. The verb follows the request: “sends” where typed text is in it, “deletes” for DELETE,
// otherwise “does something”. Without a label it says “This button”. The ids 4 and 8 are not
// shown, while `digest: false` is.
test.each<[string, [method: string, url: string, body: string], Partial<Press>, string]>([
  [
    'with what was typed',
    ['POST', 'https://a.example/x', 'who=Ann+Lee&amount=5'],
    { label: 'Go' },
    '“Go” sends this to a.example. Shall I let it go out?\n- Name: Ann Lee\n- amount: 5',
  ],
  [
    'with its row, where nothing was typed for it',
    ['DELETE', 'https://a.example/lists/7', ''],
    { around: 'Gifts for Mia 🗑', page: { ...page, text: '' } },
    'This button deletes something at a.example. Shall I let it go out?\n- Gifts for Mia 🗑',
  ],
  [
    'with what it costs, and where it goes',
    ['POST', 'https://pay.example/x', 'id=4'],
    { label: 'Done' },
    '“Done” does something at pay.example, another site than a.example. Shall I let it go out?\n- Name: Ann Lee\n- Sum 12.80 €',
  ],
  [
    'with what it turns on or off',
    ['PUT', 'https://a.example/me', '{"id":8,"digest":false}'],
    { label: 'Digest', filled: [], page: { ...page, text: '' } },
    '“Digest” does something at a.example. Shall I let it go out?\n- digest: false',
  ],
])('the user reads what it is about: %s', (_, [method, url, body], more, question) => {
  // `more` comes last so that a row can replace any default, such as `filled` with an empty list.
  const press: Press = { kind: 'press', label: '', around: '', filled, page, ...more }
  // The full text is compared, so the order of the listed lines and their breaks count as well.
  expect(tell(unpack('request', method, url, body), press)).toBe(question)
})

test('the same order is known again, and another one is none', () => {
  // Way, method and address are fixed, so only the body can make a difference. `map` also passes
  // an index and the array, which this function ignores.
  const order = (body: string) => unpack('request', 'POST', 'https://a.example/pay/4', body)
  // The second differs from the first only in its nonce, the third only in `to`.
  const [first, again, other] = [
    '{"to":"CH93","nonce":"a1"}',
    '{"to":"CH93","nonce":"b2"}',
    '{"to":"CH94","nonce":"a1"}',
  ].map(order)
  // A new nonce leaves the content equal, and another recipient leaves the kind equal. The next
  // check is needed beside it: a `contentOf` that gave the same for everything would pass here.
  expect([contentOf(again!), kindOf(other!)]).toEqual([contentOf(first!), kindOf(first!)])
  expect(contentOf(other!)).not.toBe(contentOf(first!))
})

test('whatever it is packed in, what was typed is found', () => {
  const multipart = '--x\r\nContent-Disposition: form-data; name="text"\r\n\r\nHello\r\n--x--\r\n'
  // `unpack` gets no content type, so it has to tell the format from the body. The second is a
  // form field that decodes to [["[\"Hello\"]"]], JSON within a string within JSON; the third
  // hides an object the same way. Both need a second round of parsing.
  const packed = [
    multipart,
    'a=b&f.req=%5B%5B%22%5B%5C%22Hello%5C%22%5D%22%5D%5D',
    '{"a":[{"b":"{\\"c\\":\\"Hello\\"}"}]}',
  ]
  // `values` holds pairs of name and value, and the name is left open here. One value must be
  // exactly “Hello”: a longer string that merely contains it, such as the inner JSON left
  // unparsed, would not do.
  for (const body of packed)
    expect(unpack('request', 'POST', 'https://a.example/', body).values.map(([, value]) => value)).toContain('Hello')
})
