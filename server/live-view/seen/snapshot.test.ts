/*
 * Loads small made-up pages into one real browser and checks what a snapshot makes of them: the
 * text as somebody sees it, the headings, and the elements with their names and states. `read`
 * sets the files that the page's requests are answered from, opens the page, and joins the
 * snapshot with the record of what was drawn. Browser, page and files are shared, so the tests
 * can't run side by side. `findByWords` and `aroundInPage` work on whatever page the last `read`
 * has left open.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { fewerFeatures } from '../features'
import { withNewPrice, withSigns } from '../gate/said-lines'
import { drawnIn } from './drawn-page'
import { aroundInPage } from './in-page'
import { keepRoots } from './read-page'
import { findByWords, takeSnapshot } from './snapshot'

let browser: Browser
let page: Page
let files: Record<string, string> = {}

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: inject('shell'), args: [fewerFeatures] })
  page = await browser.newPage()
  // Has to be registered before the first page is opened: it wraps `attachShadow` before a page's
  // own scripts run, and a closed root made earlier would not be in its record.
  await page.addInitScript(keepRoots)
  // Requests are answered by their path alone, whatever the host. A path that `files` doesn't have
  // gets a 404, which is how `/lost.png` becomes a lost picture.
  await page.route('**/*', (route) => {
    const body = files[new URL(route.request().url()).pathname]
    return route.fulfill(body === undefined ? { status: 404 } : { contentType: 'text/html; charset=utf-8', body })
  })
})
afterAll(() => browser.close())

/** As `snapshot` gives it to whoever reads there. */
async function read(markup: string, more: Record<string, string> = {}) {
  // Set before the page is opened, as the route looks here at each request. It is replaced as a
  // whole, so nothing of an earlier test can still be served.
  files = { '/': markup, ...more }
  await page.goto('http://page.example/')
  const [{ snapshot }, drawn] = await Promise.all([takeSnapshot(page), drawnIn(page)])
  // The signs go into the text alone: headings and elements stay as the snapshot gave them.
  // Without a record of what was drawn, an empty one is used.
  return { ...snapshot, text: withSigns(snapshot.text, drawn ?? '') }
}

test('small cents belong to their sum, the lines of a cell to no other one, and a painted box says whether it is ticked', async () => {
  // The raised 50 after 48 is cents, while the raised 2 after “m” stays a plain 2. Cells with
  // breaks in them are told one after the other, as “Fri Sat” and “taken free” would tear them
  // apart; “Hall” and “9 m” have one line each and share theirs. The last checkbox isn't drawn at
  // all, and is still told through its label.
  const { text, elements } = await read(
    '<p>48<sup>50</sup> €, 12 m<sup>2</sup></p><table><tr><td>Fri<br>taken<td>Sat<br>free<tr><td>Hall<td>9 m</table><i style=display:inline-block>Sun<br>full</i> <i style=display:inline-block>Mon<br>free</i><div role=checkbox aria-checked=true tabindex=0>Gift</div><label><input type=checkbox style="display:none">Ask first</label>',
  )
  expect([text, ...elements]).toMatchObject([
    '48.50 €, 12 m2\nFri\ntaken\nSat\nfree\nHall 9 m\nSun\nfull\nMon\nfree\nGift\nAsk first',
    { text: 'Gift', value: 'checked' },
    { text: 'Ask first', type: 'checkbox', value: 'unchecked' },
  ])
})

test('of a closed part its text says what is set there, and nothing in it can be pressed', async () => {
  const box = (name: string, how = '') => `<label><input type=radio name=a ${how}> ${name}</label>`
  const { text, elements } = await read(
    `<details><summary>Delivery</summary>${box('each month', 'checked')} ${box('once')}</details>`,
  )
  // The part is closed, so neither choice is drawn, yet the text tells both and marks the one that
  // is checked with ◉.
  expect(text).toBe('Delivery\n◉ each month ○ once')
  // They can only be pressed once it is open.
  expect(elements.map(({ tag }) => tag)).toEqual(['summary'])
})

// In each row a field shares a box with the words that are looked for, so the box contains them
// too. In the last one the words are only the beginning of a longer line.
test.each([
  ['an entry of the list below a field', '<div><input> <input><ul><li>Harbour</ul></div>'],
  ['a line behind a text that is written', '<div><textarea>Bring a coat</textarea><p>Harbour</div>'],
  ['what says a price as well', '<div>Boat <input><p>Harbour, 38 €</div>'],
])('%s is found by its words, and not the box around both', async (_, markup) => {
  await read(markup)
  const found = await findByWords(page, 'harbour')
  // A `div` here would be the box around both. If nothing is found the value is undefined, which
  // fails as well.
  expect(await found?.evaluate(({ localName }) => localName)).toMatch(/^(?:li|p)$/)
})

test('a sum is one, however many boxes its page has made of it, and two numbers are two', async () => {
  const parts = (how: string, ...all: string[]) => `<div style="display: ${how}">${all.join('')}</div>`
  // Half the size is all that tells these cents from the number before them: there is no sign
  // between them and no `sup`. “18” and a small “95” become 18.95, while “Seat 12” and “34” in
  // letters of one size stay two numbers.
  const small = (text: string) => `<span style="font-size: 50%">${text}</span>`
  const { text } = await read(
    [
      parts('flex', '<b>19</b>', '<b>,99</b>', '<b>€</b>'),
      parts('flex', '<b>18</b>', small('95'), '<b>€</b>'),
      parts('grid', '<b>7,</b>', '<b>49</b>'),
      parts('block', '<s>9', small('90'), '</s> 8', small('80'), ' €'),
      parts('flex', '<b>Seat 12</b>', '<b>34</b>'),
      parts('block', 'Rows 1, 2,<br>13 and 14'),
    ].join(''),
  )
  // The first € is told with its sum and once more as the line of its own box. “2,” and “13” would
  // look like 2,13 if the line break between them didn't count.
  expect(text.split('\n')).toEqual([
    ...['19,99 €', '€', '18.95', '€', '7,49', '~~9.90~~ 8.80 €', 'Seat 12', '34', 'Rows 1, 2,', '13 and 14'],
  ])
})

// The markup has the digits in another order than the eye does. In the first row 2 moves one place
// to the right and 6 one to the left, so 2 6 9 is seen as 6 2 9; the second and third row are
// turned round as a whole, and the fourth has a 7 that isn't drawn. Where 2 lies on top of 6 no
// number can be told, so “…” stands for it. The last row is the counterpart: gaps of one digit on
// either side don't split a number.
test.each<[what: string, how: string, markup: string, told: string]>([
  [
    'moved',
    'i { position: relative } i:first-child { left: 1ch } i + i { left: -1ch } i + i + i { left: 0 }',
    '<i>2</i><i>6</i><i>9</i>',
    '629',
  ],
  ['turned round', 'span { display: inline-flex; flex-direction: row-reverse }', '<i>9</i><i>2</i><i>6</i>', '629'],
  ['written backwards', 'span { unicode-bidi: bidi-override; direction: rtl }', '926', '629'],
  ['put among others that nobody sees', 'b { display: none }', '<i>6</i><b>7</b><i>2</i><i>9</i>', '629'],
  ['put on top of one another', 'i + i { position: relative; left: -1ch }', '<i>6</i><i>2</i>', '…'],
  ['left where they are', 'i { padding: 0 1ch }', '<i>6</i><i>2</i><i>9</i>', '629'],
])('digits that a style has %s are read as they are seen', async (_, style, digits, told) => {
  const price = `<span>${digits}</span> €`
  // In a monospace font 1ch is the width of one digit, so the shifts above swap places exactly.
  // The cells 1 and 2 touch, without padding or spacing, and still must not become 12.
  const { text, elements } = await read(
    `<style>p, button { font: 16px monospace } i { font-style: normal } ${style}</style><p>Fare: ${price}</p><button>Pay ${price}</button><table cellpadding=0 cellspacing=0><tr><td>1<td>2</table>`,
  )
  expect([text, elements[0]?.text]).toEqual([`Fare: ${told} €\nPay ${told} €\n1 2`, `Pay ${told} €`])
  // What stands around the button leaves out its own words, and its digits are put in order in the
  // same way.
  expect(await page.locator('button').evaluate(aroundInPage)).toBe(`Fare: ${told} € · 1 2`)
})

test('no script of a page tells which number stands beside its button, and cents in a box of their own stay cents', async () => {
  // The page brings a `vexoraFigures` of its own, which claims that the first number is 5. The
  // expected 49.50 shows that its answer doesn't count.
  const { text } = await read(
    `<script>vexoraFigures = () => new Map([[document.querySelector('b').firstChild, '5']])</script><div style="display: flex"><b>49</b><sup>50</sup> € each month</div><button>Join</button>`,
  )
  expect([text, await page.locator('button').evaluate(aroundInPage)]).toEqual([
    '49.50\n€ each month\nJoin',
    '49.50 € each month',
  ])
})

test('no script of a page changes what is read there, also in a part that it keeps to itself', async () => {
  // The script replaces the getters by which text is usually read, so that both sentences would
  // come out as “Colours”, and makes `JSON.stringify` give an empty object. A reader that goes
  // through any of these in the page's own world gets the wrong words. “No way back.” lies in a
  // closed root, for which `shadowRoot` gives null.
  const { text, elements } = await read(
    `<p>Whoever taps has bought it.</p><button>Pay 20 €</button><div id=own></div><script>
      document.getElementById('own').attachShadow({ mode: 'closed' }).innerHTML = '<p>No way back.</p>'
      for (const [kind, name] of [[CharacterData, 'data'], [Node, 'textContent'], [Node, 'nodeValue'], [HTMLElement, 'innerText']]) {
        const { get } = Object.getOwnPropertyDescriptor(kind.prototype, name)
        Object.defineProperty(kind.prototype, name, { configurable: true, get() { return get.call(this)?.replace(/Whoever.*it|Pay.*€/, 'Colours') } })
      }
      JSON.stringify = () => '{}'
    </script>`,
  )
  expect([text, elements[0]?.text]).toEqual(['Whoever taps has bought it.\nPay 20 €\nNo way back.', 'Pay 20 €'])
})

test('of many parts that a page keeps to itself, each is read at the first look', async () => {
  // The script stands inside the body, as `document.body` would still be null before that. Each
  // part has a closed root, so `keepRoots` notes 250 of them before the one look that is taken.
  const { text } = await read(`<body><script>
    for (let at = 1; at <= 250; at++) {
      const part = document.body.appendChild(document.createElement('div'))
      part.attachShadow({ mode: 'closed' }).innerHTML = '<p>Room ' + at + '</p>'
    }
  </script>`)
  expect(text.match(/Room \d+/g)).toHaveLength(250)
})

test('a language that runs the other way is read as it is written, also where a style says so', async () => {
  // The same style turns the digits 926 round in an earlier test. Hebrew letters run from right to
  // left anyway, so here it changes nothing that is seen, and turning them would spoil the words.
  const { text } = await read('<p style="direction: rtl; unicode-bidi: bidi-override">שלום עולם</p>')
  expect(text).toBe('שלום עולם')
})

test('of a few buttons beside one another the one that is set says so, as its class does', async () => {
  // “on-sale” contains “on” and must not count as set. `active:pale` only names a style for a
  // moment of pressing, so “Buy” and “Share” get no state at all. In the list the class that tells
  // it is on the `li` around the button, and has a generated ending.
  const { elements } = await read(
    `<p><button class="pack pack--on-sale">1 tin</button> <button class="pack pack--selected">12 tins</button></p><p><button>Buy</button> <button class="active:pale">Share</button></p>
     <ul><li class="tabItem"><div role=button tabindex=0>One time</div><li class="tabItem Tab_isActive__x8f3"><div role=button tabindex=0>Each month</div></ul>`,
  )
  expect(elements.map(({ text, value = '' }) => `${text}: ${value}`)).toEqual([
    ...['1 tin: unchecked', '12 tins: checked', 'Buy: ', 'Share: ', 'One time: unchecked', 'Each month: checked'],
  ])
})

test('of two buttons the one that is filled or has the thicker border is set, and none of those that send or lie above a page', async () => {
  // The first of a pair is always white with a thin border, and `other` styles the second, which
  // is called B. Without a `type` a button submits its form, so passing an empty `how` gives a
  // pair that sends.
  const two = (one: string, other: string, how = 'type=button') =>
    `<p><button ${how} style="background: white; border: 1px solid">${one}</button><button ${how} style="border: 1px solid; ${other}">B</button></p>`
  const { elements } = await read(
    `${two('Filled', 'background: #222')}${two('Black', 'background: black; border: 0')}${two('Thicker', 'background: white; border-width: 2px')}${two('Alike', 'background: white')}
     <form>${two('Sends', 'background: #222', '')}</form><header>${two('Above', 'background: #222')}</header>
     ${two('Plain', 'background: #222').replaceAll('<button type=button style="', '<span style="cursor: pointer; ').replaceAll('</button>', '</span>')}
     ${two('Leads on', 'background: #222', 'href="/more"').replaceAll('button', 'a')}`,
  )
  // “Black” shows that a filled button wins even though the other one has the thicker border. A
  // pair that looks alike says nothing, nor do buttons that send, those in a header, or links that
  // lead to another page; spans with a pointer are judged like buttons.
  expect(elements.map(({ text, looks = '' }) => `${text} ${looks}`.trim())).toEqual([
    ...[
      'Filled left',
      'B set',
      'Black left',
      'B set',
      'Thicker left',
      'B set',
      'Alike',
      'B',
      'Sends',
      'B',
      'Above',
      'B',
    ],
    ...['Plain left', 'B set', 'Leads on', 'B'],
  ])
})

test('a number over the corner of an icon belongs to its control, and none that stands apart from it', async () => {
  const icon = '<svg width=20 height=20></svg>'
  // The 2 hangs over the corner of its button and the 3 is in a box next to the link's, and both
  // count. The 4 is 50 pixels away, and the 5 is beside its icon but fully transparent.
  const { elements } = await read(
    `<span style="position: relative"><button aria-label="Open cart">${icon}</button><b style="position: absolute; top: -8px; right: -8px">2</b></span>
     <p><span><a href="/bag">${icon}</a></span><span> 3 </span></p>
     <p><a href="/bag">${icon}</a><span style="margin-left: 50px">4</span></p><p><a href="/bag">${icon}</a><b style="opacity: 0">5</b></p>`,
  )
  expect(elements.map(({ count }) => count)).toEqual(['2', '3', undefined, undefined])
})

test('a button that only says “Choose” has the name that it points to, and a field for a code is told as one', async () => {
  // The first button names the label and then itself, so its name is put together from both, in
  // that order. The second has no words of its own and takes its text from what it points to.
  const { elements } = await read(
    `<label id=a>Flight</label> <button id=b role=combobox aria-labelledby="a b">Choose</button> <span id=c>Colour</span> <button aria-labelledby=c></button><input autocomplete=one-time-code>`,
  )
  expect(elements.map(({ text, ariaLabel, fill }) => [text, ariaLabel, fill])).toEqual([
    ['Choose', 'Flight Choose', undefined],
    ['Colour', 'Colour', undefined],
    [expect.any(String), undefined, 'code'],
  ])
})

test('what is struck out is marked, but for an old price, and a lost picture and a frame of one line are read', async () => {
  // A bare “9 €” struck out before its new price loses its marks, while “Statt 49.50 €” and a
  // struck day keep theirs. An object that can't be loaded gives the words inside it, and one that
  // can gives its page, so “No map” must not appear. Words of embedded pages come after those of
  // the page itself.
  const markup = `<p>A tap books, <s>once you <b>confirm</b></s>.</p><p><del>Statt 49<sup>50</sup> €</del> 39 €, <s>9 €</s> 7 €</p><p>Free on <s>Tue 29</s>, Wed 30</p><input type=image src=/lost.png alt="Take it">
     <object data=/lost.png>It is yours at once.</object><object data="data:text/html,<p>Map">No map</object><p><img src=/lost.png alt="Touch it, take it."></p>
     <iframe src=/notice width=400 height=18 style="border:0"></iframe>`
  // Loads the page anew at every try, so a frame that was late gets another chance.
  const readAll = () => read(markup, { '/notice': '<p>Members pay £6.</p>' })
  // On a busy machine a frame may come too late for the first look.
  await expect
    .poll(async () => (await readAll()).text)
    .toBe(
      'A tap books, ~~once you confirm~~.\n~~Statt 49.50 €~~ 39 €, 9 € 7 €\nFree on ~~Tue 29~~, Wed 30\nIt is yours at once.\nTouch it, take it.\nMembers pay £6.\nMap',
    )
  const { elements } = await readAll()
  expect(elements[0]!.text).toBe('Take it')
})

test('words in the colour of their paper are there for programs alone, but over a picture or in a bar they are read', async () => {
  // Leaves its `div` open, and `title` closes it, so the two are used as a pair. After a `title`
  // that stands alone the parser drops the extra closing tag.
  const on = (style: string, more = '') => `<div style="position: relative; ${style}">${more}`
  const title = (text: string) => `<h2 style="color: #fff">${text}</h2></div>`
  const { text, headings } = await read(
    `<style>.p::before { content: ''; position: absolute; inset: 0; background: #222; z-index: -1 }</style>
    <p>Plain</p>${title('For programs')}<p style="color: #fff">They say <b style="color: #000">this</b></p>${on('background: #222')}${title('On black')}${on('background: linear-gradient(#222, #333)')}${title('On a gradient')}
    ${on('', '<div style="position: absolute; inset: 0; background: #222"></div>')}${title('Over a box')}${on('').replace('<div', '<div class=p')}${title('Over what a style puts there')}
    <p style="color: transparent">In no colour</p><p style="-webkit-text-fill-color: transparent">Nor this</p><p style="background: linear-gradient(red, blue); -webkit-background-clip: text; color: transparent">In many colours</p>
    <p>It was <span style="color: #000; background: #000">the butler</span></p><dark-card><p style="color: #fff">In a part</p></dark-card>
    <script>document.querySelector('dark-card').attachShadow({ mode: 'open' }).innerHTML = '<div style="background: #222"><slot></slot></div>'</script>`,
  )
  const shown = ['On black', 'On a gradient', 'Over a box', 'Over what a style puts there']
  // Of “They say this” only the black word is left on the white page. Black on black is read all
  // the same, as such a bar is seen to hide something. “In a part” is white too, but its dark
  // ground belongs to the box around the slot, which none of its parents in the document has.
  expect(text.split('\n')).toEqual(['Plain', 'this', ...shown, 'In many colours', 'It was the butler', 'In a part'])
  expect(headings).toEqual(shown)
})

test('a price that is cut away is there for programs alone, and one that is only cut to a form is read', async () => {
  const cut = (style: string) => `<p style="${style}">Today 49 €</p>`
  // All the cut ones say “Today 49 €”, so any that gets through adds a line. The others are near
  // misses: `clip` has no effect without an absolute or fixed position, `auto` cuts nothing, and
  // `inset(0 round 9px)` only rounds the corners. A turn by 90° has zeros in its matrix where
  // `scale(0)` has them, but shrinks nothing.
  const { text } = await read(
    `${cut('position: absolute; clip: rect(0 0 0 0)')}${cut('position: absolute; clip: rect(1px, 1px, 1px, 1px)')}${cut('clip-path: inset(50%)')}${cut('clip-path: circle(0)')}${cut('clip-path: polygon(0 0, 0 0, 0 0)')}${cut('transform: scale(0)')}${cut('scale: 0')}${cut('filter: opacity(0)')}${cut('zoom: 0.01')}${cut('font-size: 1px')}${cut('transform: scale(0.01)')}${cut('mask-image: linear-gradient(transparent, transparent)')}
     <p style="transform: scale(0.9); mask-image: linear-gradient(#000, transparent)">Lamp</p><p style="clip-path: inset(0 round 9px)">89 €</p><p style="position: absolute; clip: rect(auto, auto, auto, auto)">In oak</p><p style="clip: rect(0 0 0 0)">Sold by Lumo</p><p style="transform: rotate(90deg)">Made here</p>`,
  )
  expect(text.split('\n')).toEqual(['Lamp', '89 €', 'In oak', 'Sold by Lumo', 'Made here'])
})

test.each([
  ['Sun cream · ~~14.90 €~~ · 11.90 €', 'Sun cream · 11.90 €'],
  ['Sun cream ~~14.90 €~~ 11.90 €', 'Sun cream 11.90 €'],
  ['Sun cream · ~~14.90 €~~', 'Sun cream · 14.90 €'],
  ['free on ~~Tue 29~~, Wed 30 · 5 €', 'free on ~~Tue 29~~, Wed 30 · 5 €'],
])('of “%s” a question tells “%s”', (row, told) => {
  // An old price goes only where a new one follows it. Standing alone it is kept without its
  // marks, and a struck day stays marked even with a price behind it.
  expect(withNewPrice(row)).toBe(told)
})

test('a field is called by the text before it, and says which form it is in', async () => {
  const { elements } = await read(
    `<form><a href="/">Home</a> <input> <button>Go</button></form>
     <form><p>Zone: <select><option>Isle<option>Shore</select> Plate <input value="LI 7"> <input type=checkbox> Gift</p>
     <table><tr><td>Street *</td><td><textarea></textarea></td></tr></table>
     <p>${'A long story. '.repeat(9)}<input></p><button>Go</button></form>`,
  )
  const fields = elements.filter(({ tag }) => /input|select|textarea/.test(tag))
  // The link before the first field isn't its name, “Gift” comes after its checkbox, and a story
  // of 126 characters is too long for one. “Street” is found in the cell before, and loses its
  // star as “Zone” loses its colon.
  expect(fields.map(({ text }) => text)).toEqual(['', 'Zone', 'Plate', '', 'Street', ''])
  const [search, permit] = elements.flatMap(({ text, form }) => (text === 'Go' ? [form] : []))
  expect(search).not.toBe(permit)
  // The first field shares the form of the first “Go”, the other five that of the second.
  expect(fields.map(({ form }) => form)).toEqual([search, ...Array(5).fill(permit)])
})

test('the seats of a drawn plan can be pressed, by what they are called, and the parts of an icon can not', async () => {
  const seat = (more: string) => `<rect role=button tabindex=0 width=30 height=28 ${more} />`
  const circle = '<circle cx=180 cy=14 r=12 />'
  // Left out are a seat that isn't drawn, a bare shape, and seat 11, which has a title but nothing
  // that says it can be pressed. The group in the basket icon inherits the pointer from its
  // button, so a pointer alone can't make it a control: only the button is listed, under the
  // icon's title.
  const { elements } = await read(
    `<svg width=300>${seat('aria-label="Row 6, seat 7"')}${seat('aria-label="Row 6, seat 8" display=none')}<rect width=30 height=28 />
    <g role=button><circle cx=90 cy=14 r=12 /><text x=86 y=18>9</text></g><a href="/hall"><text x=120 y=18>Hall</text></a>
    <g style=cursor:pointer><title>Seat 10</title>${circle}</g><g><title>Seat 11, taken</title>${circle}</g></svg>
    <button style=cursor:pointer><svg width=20><g><title>Basket</title><circle cx=10 cy=10 r=9 /></g></svg></button>`,
  )
  const seen = elements.map(({ text, href }) => `${text} ${href ?? ''}`.trim())
  expect(seen).toEqual(['Row 6, seat 7', '9', 'Hall http://page.example/hall', 'Seat 10', 'Basket'])
})
