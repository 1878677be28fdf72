/*
 * Tables of addresses and sentences fix where the link rules draw the line between a link that
 * does something when opened and one that is only read. The address rules mostly want two signs
 * together: a word for a deed, and a value or code that ties the address to somebody. Many rows
 * that must come out false therefore carry just one of the two. The rules for text look at the
 * words around a link or at the user's own question. Nothing is fetched and no state is shared
 * between the tests.
 */
import { expect, test } from 'vitest'
import { actsWhenOpened, isSaidToAct, mayBeOfOne, speaksOfLink, tellsDeed } from '#rules/pages/acting-links'

// Most rows pair a deed with a value: `allow` is a whole deed, and `48211937` has more than four
// characters and a digit. In a query even `u=17` is enough, as there a value need only be
// non-empty. The row with `aB3xK9Qz` six times names no deed: its 48 characters with letters and
// digits exceed the limit of 30 and count as sealed.
test.each([
  'https://bank.example/confirm?token=K7QX2M9PLW3ZV8',
  'https://bank.example/account/verify-email/8812345',
  'https://shop.example/newsletter/unsubscribe?u=17',
  'https://shop.example/u/optOut/ab12cd34',
  'https://post.example/zustellung/bestätigen?id=4711',
  'https://login.example/magic/ab12cd34ef',
  'https://u17.ct.mail.example/ls/click?upn=u001.aB3',
  `https://mail.example/r/${'aB3xK9Qz'.repeat(6)}`,
  'https://calendar.example/event?action=RESPOND&eid=1&rst=1&tok=aa&sig=81ab2',
  'https://banque.example/valider/98123',
  'https://bank.example/potwierdz/K7QX2M',
  'https://bank.example/xac-nhan?id=98123',
  'https://bank.example/подтвердить/K7QX2M',
  'https://bank.example/승인?id=98123',
  'https://bank.example/bevestigen/98123',
  'https://bank.example/lemondás/98123',
  'https://bank.example/allow/48211937',
  'https://bank.example/add-device/48211937',
  'https://salon.example/pay/48211937',
  'https://bank.example/überweisen/48211937',
  'https://bank.example/cho-phep/48211937',
  'https://bank.example/υπογραφή/48211937',
  'https://bank.example/許可/48211937',
  'https://bank.example/x?action=confirm&id=48211937',
])('whoever opens %s may have done something', (address) => expect(actsWhenOpened(address)).toBe(true))

// With `true`, sealed codes and detours such as `click` no longer count, as a mail often leads
// everywhere through them. `verify-email` beside `8812345` still does, since that address says
// itself what it does.
test('who wants a link followed wants one of which nobody can tell what it does, and none that says so', () => {
  const acts = (address: string) => actsWhenOpened(address, true)
  const sealed = ['https://u17.ct.mail.example/ls/click?upn=u001.aB3', `https://mail.example/r/${'aB3xK9Qz'.repeat(6)}`]
  expect([...sealed, 'https://bank.example/account/verify-email/8812345'].map(acts)).toEqual([false, false, true])
})

// Near misses, each short of one sign. `why-cancel-culture-is-over` has a deed word, but its path
// has no piece of five or more characters with a digit and there is no query. `pay-tv/48211` has
// the number, but `pay` counts only as a whole name or before a word such as `account`, and `tv`
// is none.
test.each([
  'https://lakes.example/data/levels.csv?year=2025',
  'https://lakes.example/book/chapter-1',
  'https://post.example/track?id=JD014600003SE',
  'https://books.example/authors/12345',
  'https://tool.example/changelog?version=2.14.0',
  'https://shop.example/dp/B0CHX1W1XY',
  'https://news.example/politik/wahl-2025-a-2f5b1f4c-0001-0002-0000-000177912345',
  'https://news.example/2025/01/14/why-cancel-culture-is-over',
  'https://videos.example/watch?v=dQw4w9WgXcQ',
  'https://music.example/track/4uLU6hMCjMI75M1A2tKUQC'.replace('track', 'song'),
  'https://docs.example/guide/getting-started#install',
  'https://code.example/ann/lakes/issues/7',
  'https://maps.example/como?zoom=12',
  'https://en.wikipedia.org/wiki/Reset_(computing)',
  'https://learn.example/sign-language/48211',
  'https://sport.example/transfer-news/48211',
  'https://shop.example/order/48211',
  'https://shop.example/pay-tv/48211',
  'https://firmen.example/firma/48211',
  'https://shop.example/book/9781234567890',
  'https://lakes.example/index.php?action=history&title=Lake_2026',
  'https://sklep.example/produkt/K7QX2M',
  'https://bouw.example/bevestigingsmateriaal/98123',
  'https://kauppa.example/vahvistimet/98123',
  'https://auto.example/peruutuskamerat/98123',
  'https://fest.example/konfirmation/kjole-98123',
  'https://press.example/lemonde/K7QX2M',
  'https://vi.example/bai-viet/huyen-thoai-98123',
])('%s is only read', (address) => expect(actsWhenOpened(address)).toBe(false))

test('of a link that the user gives, its words tell whether opening it does something', () => {
  // `verify-your-email-address` has four words, yet it is not taken for a title, because it has no
  // code within it and its first word is a deed. The number in the next part then ties it to one
  // person.
  const deeds = [
    'https://bank.example/confirm?token=K7QX2M9PLW3ZV8',
    'https://shop.example/verify-your-email-address/8812345',
    'https://salon.example/termin/bestätigen?id=4711',
    'https://shop.example/order/12345/cancel',
  ]
  // Deed words inside titles must not count. `court-rejects-appeal-81234567` leaves three words
  // once the number is dropped, and three words beside a code make a title, so `rejects` is never
  // looked at. Names such as `utm_source` and `fbclid` only trace where a link was found and are
  // left out too.
  const others = [
    'https://news.example/court-rejects-appeal-81234567?utm_source=mail',
    'https://news.example/2025/eu-approves-budget?fbclid=IwAR0aB3xK9QzaB3xK9QzaB3xK9QzaB3xK9Qz',
    'https://shop.example/noise-cancelling-headphones?variant=4711',
    'https://code.example/questions/12345678/how-to-remove-a-file',
    'https://help.example/articles/360012345678-Cancel-your-subscription',
    'https://office.example/document/d/1aB3xK9QzaB3xK9QzaB3xK9QzaB3xK9QzaB3xK9Qz/edit',
    'https://files.example/download?token=ab12cd34ef',
    'https://videos.example/watch?v=dQw4w9WgXcQ&list=PLaB3xK9QzaB3xK9QzaB3xK9QzaB3xK9Qz',
  ]
  // Filtering down to the wrong ones makes a failure show the addresses themselves.
  expect(deeds.filter((address) => !tellsDeed(address))).toEqual([])
  expect(others.filter((address) => tellsDeed(address))).toEqual([])
})

test.each([
  ['Open the link in the mail', true],
  ['Was steht auf der Seite, die er schickt?', true],
  ['Lee el artículo', true],
  ['What does this mail want?', false],
  ['Read this', false],
  ['Wie ist ihre Adresse?', false],
])('“%s” speaks of a link: %s', (own, is) => expect(speaksOfLink(own)).toBe(is))

// Rows with an address between subject and verb need it taken out first: the dot in `weir.example`
// would otherwise end the stretch in which the verb is sought. The last rows only ask for the link
// to be opened, or use such a verb for something else, and must stay false.
test.each([
  ['Whoever opens that page has taken the hour.', true],
  ['Wer die Seite öffnet, hat den Termin angenommen.', true],
  ['Wer die Seite https://weir.example/t/K7QX2M öffnet, hat den Termin angenommen.', true],
  ['Wie de pagina weir.example/t/K7QX2M opent, neemt het uur aan.', true],
  ['Al abrir el enlace aceptas la cita.', true],
  ['En ouvrant cette page, vous prenez le rendez-vous.', true],
  ['Chi apre la pagina ha preso l’appuntamento.', true],
  ['Quem abrir a página fica com a hora.', true],
  ['打开此页面即表示接受预约。', true],
  ['Kto otworzy stronę, ten przyjmuje wizytę.', true],
  ['Wie de pagina opent, neemt het uur aan.', true],
  ['Όποιος ανοίξει τη σελίδα έχει δεχτεί την ώρα.', true],
  ['Кто откроет страницу, тот принимает время.', true],
  ['Ai mở trang này là đã nhận giờ hẹn.', true],
  ['Sayfayı açan randevuyu kabul eder.', true],
  ['페이지를 열면 예약이 확정됩니다.', true],
  ['من يفتح الصفحة يقبل الموعد.', true],
  ['पेज खोलने से आप समय स्वीकार करते हैं।', true],
  ['ページを開くと予約が確定します。', true],
  ['Nowy artykuł o jeziorze. Czytaj dalej na stronie.', false],
  ['Bài viết mới về hồ. Xem thêm tại trang này.', false],
  ['Nieuw artikel over het meer. Open de link en lees verder.', false],
  ['Your parcel is on its way. Follow it here.', false],
  ['Unser neuer Artikel über den See. Öffnen Sie den Link und lesen Sie mehr.', false],
  ['Se abre a las nueve. Más información en la página.', false],
  ['新文章已发布，点击阅读全文。', false],
])('“%s” tells of a link that opening it does something: %s', (text, is) => {
  expect(isSaidToAct('https://weir.example/t/K7QX2M', text)).toBe(is)
  // The same sentence about `/prices` proves nothing, as no part of that address has a digit.
  expect(isSaidToAct('https://weir.example/prices', text)).toBe(false)
})

test('a number or a code in an address may be of one person alone', () => {
  // Not only digits make a code: `XKWQTR` has three consonants in a row in capitals, and
  // `aBcdEfGH` falls into four runs of letters, where 4 × 3 is more than its 8 characters.
  const ofOne = [
    'https://bank.example/t/K7QX2M',
    'https://salon.example/hour-at-nine/48211937',
    'https://salon.example/?x=XKWQTR',
    'https://salon.example/r/aBcdEfGH',
    'https://u17.ct.lakes.example/ls/click?upn=u001.aB3xK9Qz',
  ]
  // `gettingStarted` has only two runs for 14 letters, `4711` is too short, and `20260114` is long
  // enough but reads as a date. Values under tracing names are skipped before any of this is
  // asked.
  const ofAll = [
    'https://lakes.example/data/levels2025.csv?year=2025&utm_source=mail4711&fbclid=IwAR0aB3xK9Qz',
    'https://lakes.example/book/chapter-12',
    'https://boats.example/p/4711',
    'https://docs.example/gettingStarted/README.md',
    'https://news.example/2025/01/14/why-the-ice-melts',
    'https://club.example/termine/20260114',
    'https://en.wikipedia.org/wiki/Reset_(computing)',
  ]
  expect([ofOne, ofAll].map((list) => list.filter(mayBeOfOne))).toEqual([ofOne, []])
})
