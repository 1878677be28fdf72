import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { fewerFeatures } from '../features'
import { isOutOfSight, readOn } from './around'
import { drawnIn } from './drawn-page'
import { aroundInPage } from './in-page'

let browser: Browser
let page: Page

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: inject('shell'), args: [fewerFeatures] })
  page = await browser.newPage()
})
afterAll(() => browser.close())

const chips = (chosen: string, ...all: string[]) =>
  all.map((day) => `<span class="c${day === chosen ? ' on' : ''}" tabindex=0>${day}</span>`).join('')
const style =
  '<style>.c{display:inline-block;margin:4px}.on{background:gold}.tab[aria-selected=true]{color:red}</style>'

/** The control is the one with the id "it". */
test.each<[what: string, markup: string, says: string]>([
  [
    'of the days the one that is marked by its colour',
    `<h1>Bakfiets</h1><p>${chips('zo 21', 'za 20', 'zo 21', 'ma 22')}</p><p>€ 27,50 per dag.</p><button id=it>Kies</button>`,
    'Bakfiets · zo 21 · € 27,50 per dag.',
  ],
  [
    'of the days the one that is marked by its state, though there are two',
    '<p>V60</p><div><b class=tab role=tab aria-selected=false>Ons 17</b><b class=tab role=tab aria-selected=true>Tors 18</b></div><button id=it>OK</button>',
    'V60 · Tors 18',
  ],
  [
    'two tickets of one name and price, in a script of few signs',
    '<p>乗車券 ¥1200</p><p>乗車券 ¥1200</p><button id=it>予約する</button>',
    '乗車券 ¥1200 · 乗車券 ¥1200',
  ],
  [
    'each answer of a summary with its name',
    '<dl><dt>When</dt><dd>14 January, 10:30</dd><div><dt>Dog</dt><dd>Rolf</dd></div></dl><button id=it>Book</button>',
    'When: 14 January, 10:30 · Dog: Rolf',
  ],
  [
    'the colour that has a ring, and how many the shop has filled in',
    `<style>.s button { width: 30px; height: 30px } .r { outline: 3px solid #06c }</style><h3>Shirt</h3><p class=s>${['Red', 'Blue', 'Gold'].map((name) => `<button aria-label=${name}${name === 'Blue' ? ' class=r' : ''} style="background: ${name}"></button>`).join('')}</p><p>Quantity <button>−</button><input type=number value=12><button>+</button></p><button id=it>Buy</button>`,
    'Shirt · Blue · Quantity 12',
  ],
  [
    'the hour and the day of a course, and none of those beside it',
    `<table><tr><th>Ora<th>lunedì<th>martedì<tr><td>14:00<td><a href=#1>Judo A</a><td><a href=#2>Yoga B</a><tr><td>15:00<td><a id=it href=#3>Nuoto A</a><td><a href=#4>Danza B</a><tr><td>16:00<td><td><a href=#5>Basket</a></table>`,
    '15:00 · lunedì',
  ],
  [
    'the month of a day, where two lie side by side',
    `<style>div { display: flex }</style><div>${['May', 'June'].map((month) => `<table><caption>${month} 2027</caption>${[1, 8, 15, 22].map((first) => `<tr>${Array.from({ length: 7 }, (_, day) => `<td><button${month === 'June' && first + day === 9 ? ' id=it' : ''}>${first + day}</button>`).join('')}`).join('')}</table>`).join('')}</div>`,
    'June 2027',
  ],
  [
    'the name of a thing, where each has the same links beside it',
    `<table><tr><th>Corso<th>Info<th>Posto${['Judo', 'Yoga', 'Nuoto'].map((name) => `<tr><td><a href=#1>${name}</a><td><a href=#2>Programma</a><td><a href=#3${name === 'Yoga' ? ' id=it' : ''}>Prendi</a>`).join('')}</table>`,
    'Yoga Programma',
  ],
  [
    'the way that is filled, whatever its markup calls chosen',
    '<p>Coffee</p><div><b class=c role=radio aria-checked=true>Once</b> <b class="c on" role=radio aria-checked=false>Each month</b></div><button id=it>Buy</button>',
    'Coffee · Each month',
  ],
  [
    'not the only one that is left, where the others are chosen',
    `<p>Swimming</p><p>${chips('', 'Monday')}<span class="c on" tabindex=0>Thursday</span><span class="c on" tabindex=0>Friday</span></p><button id=it>Join</button>`,
    'Swimming',
  ],
  [
    'no day where none is marked, nor those that are taken',
    `<p>Sauna</p><p>${chips('', '17', '18', '19')}<span aria-disabled=true style="color:red" tabindex=0>20</span></p><p>Towel 3 €</p><b id=it tabindex=0>Take it</b>`,
    'Sauna · Towel 3 €',
  ],
  [
    'its own day, where the hours of each stand below it',
    `<p>集荷は330円</p><h3>28日(月)</h3>${chips('', '9時', '14時')}<h3>29日(火)</h3><span class=c tabindex=0 id=it>9時</span>${chips('', '14時')}`,
    '集荷は330円 · 29日(火)',
  ],
  [
    'the thing above a part with another heading',
    '<h3>Lamp 3</h3><p>39 €</p><h3>Delivery</h3><p>5 €</p><button id=it>Buy</button>',
    'Lamp 3 · 39 € · Delivery · 5 €',
  ],
  [
    'the size that is pressed, and no other',
    '<p>Blue mug</p><p><button aria-pressed=true>L</button><button aria-pressed=false>S</button></p><p><button id=it>Buy</button></p>',
    'Blue mug · L',
  ],
  [
    'nothing of the hours beside it',
    '<h2>Giovedì 18</h2><ul><li><a href=#8>08:30</a></li><li><a id=it href=#11>11:30</a></li><li><a href=#17>17:00</a></li></ul>',
    'Giovedì 18',
  ],
  [
    'its row, and no other one',
    '<table><tr><td><a id=it href=#1>Balkon</a></td><td>240 Kč</td></tr><tr><td><a href=#2>Přízemí</a></td><td>320 Kč</td></tr></table>',
    '240 Kč',
  ],
  [
    'its hour and its lane, and not how the others are taken',
    '<table><tr><td>Uhr<td>Bahn 1<td>Bahn 2<tr><td>18–19<td>belegt<td>belegt<tr><td>19–20<td>belegt<td><a id=it href=#1>frei</a></table>',
    '19–20 · Bahn 2',
  ],
  [
    'its hour and its lane, where the hour reaches over two rows and a title over all',
    '<table><tr><td colspan=3>Montag<tr><th rowspan=2>Uhr<th colspan=2>Halle<tr><th>Bahn 1<th>Bahn 2<tr><td rowspan=2>18–20<td>belegt<td>belegt<tr><td>belegt<td><a id=it href=#1>frei</a></table>',
    '18–20 · Bahn 2',
  ],
  [
    'a price that has a box for each of its parts, and one for those who have it read out',
    '<h2>Olive oil</h2><p><i style="position:absolute;clip:rect(0 0 0 0)">19,99 €</i><span style="display:flex"><b>19</b><b>,99</b><b>€</b></span></p><button id=it>Buy</button>',
    'Olive oil · 19,99 €',
  ],
  [
    'a price that has gone, and one through which nobody sees a line',
    '<h2>Boots</h2><p><s>49 €</s> <s style="text-decoration-color: transparent">79 €</s> <s style="text-decoration-color: #fff">89 €</s></p><button id=it>Buy</button>',
    'Boots · ~~49 €~~ 79 € 89 €',
  ],
  [
    'cents that are written small',
    '<h2>Olive oil</h2><p style="display:flex"><b>19</b><b style="font-size:9px">99</b><b>€</b></p><button id=it>Buy</button>',
    'Olive oil · 19.99 €',
  ],
  [
    'its whole row, where each column tells something else',
    '<table><tr><td>Lamp<td>Price<td>Order<tr><td>Red<td>39 €<td><a href=#1>Buy</a><tr><td>Blue<td>39 €<td><a id=it href=#2>Buy</a></table>',
    'Blue 39 €',
  ],
  [
    'its whole row, also where some cells are empty',
    '<table><tr><td>Course<td>Note<td>Price<td>Action<tr><td>Yoga<td><td>39 €<td><a id=it href=#1>Cancel</a><tr><td>Judo<td>full<td>20 €<td></table>',
    'Yoga 39 €',
  ],
  [
    'a price in one piece, in whatever boxes it lies',
    '<div><div>Pilates</div><div>CHF</div><div>14.00 a time</div><div>38.00</div><div>CHF</div><button id=it>Join</button></div>',
    'Pilates · CHF 14.00 a time · 38.00 CHF',
  ],
  [
    'a price with its cents, also where they are written small',
    '<p>Blue mug, 12<sup>99</sup> € for 3 m<sup>2</sup></p><div style="display: flex"><b>4</b><sup>50</sup> € by post</div><button id=it>Buy</button>',
    'Blue mug, 12.99 € for 3 m2 · 4.50 € by post',
  ],
  [
    'words as they are written, with a part of them in bold, and nothing hidden',
    '<p><b>G</b>ifts for <i>Mia</i><span hidden>7</span><span style="visibility:hidden">8</span> <button id=it>🗑</button></p>',
    'Gifts for Mia',
  ],
  [
    'the part of a long page that it is in',
    `<h1>Skjærvik gjestehavn</h1><p>Båt: «Terna», 31 fot. I natt, 17.–18. februar.</p><table><tr><th>Plass<th>Bredde<tr><td>A3<td>2,5 m<tr><td>B14<td>3,8 m</table>
    <h2>Plass B14</h2><p>340 kr per natt med strøm. Vann og dusj inkludert.</p><p><a id=it href=#>OK</a></p><h2>Om oss</h2><p>Siden 1988</p>`,
    'Plass B14 · 340 kr per natt med strøm. Vann og dusj inkludert.',
  ],
  [
    'no word of the menu',
    '<p><a href=#1>082 555 0199</a> | <a href=#2>Data</a> | <a href=#3>Help</a></p><h1>1 GB</h1><p>R85, lasts 30 days, comes off your airtime.</p><form><input type=submit id=it value=Next></form>',
    '1 GB · R85, lasts 30 days, comes off your airtime.',
  ],
  [
    'a day that lies among other things',
    `<p><label><input type=radio name=e> Sofa</label> <label><input type=radio name=e checked> Chair</label></p>${['17 Wed', '18 Thu', '22 Mon'].map((day) => `<div style="display:inline-block;cursor:pointer${day === '18 Thu' ? ';background:gold' : ''}">${day}</div>`).join('')}<p><button id=it>Next</button></p>`,
    'Chair · 18 Thu',
  ],
  [
    'neither the menu nor the greeting of its site',
    '<header>Hello Ann <a href=#1>Bag (0)</a></header><nav><a href=#2>Lamps</a> <a href=#3>Chairs</a></nav><p>Red lamp, 39 €</p><button id=it>Buy</button><footer>Made in Chur</footer>',
    'Red lamp, 39 €',
  ],
  [
    'nothing that stands below a line',
    '<p>Щеплення, вт 29</p><p>650 грн разом з оглядом</p><p><a id=it href=#1>11:00</a></p><hr><p>Вітаємо, Оксано! Ваші пацієнти: Мурка (кішка)</p>',
    'Щеплення, вт 29 · 650 грн разом з оглядом',
  ],
  [
    'no other day, whatever its figures look like',
    '<p>الكشف ١٥٠ ج.م</p><ul><li><a href=#1>الاثنين ١١ صباحًا</a><li><a id=it href=#2>الثلاثاء ٥ مساءً</a><li><a href=#3>الأربعاء ١ ظهرًا</a></ul>',
    'الكشف ١٥٠ ج.م',
  ],
  [
    'the thing, also where the top of the page names it',
    '<header><h1>Red lamp</h1>39 €</header><button id=it>Buy</button>',
    'Red lamp · 39 €',
  ],
  [
    'what is to go, though it is pressed as well',
    '<ul><li><a href=#1>Report</a> <a href=#2>Preview</a> <a id=it href=#3>Delete</a></li></ul>',
    'Report Preview',
  ],
  [
    'what is to go, in a cell of its own',
    '<table><tr><td><a href=#1>Report 5</a></td><td><a id=it href=#3>Delete</a></td></tr><tr><td><a href=#1>Plan 6</a></td><td><a href=#3>Delete</a></td></tr></table>',
    'Report 5',
  ],
  [
    'all that is ticked',
    '<p>Tour</p><div><label><input type=checkbox checked> Lunch 5 €</label> <label><input type=checkbox> Bus 9 €</label> <label><input type=checkbox checked> Guide 8 €</label></div><button id=it>Go</button>',
    'Tour · Lunch 5 € Guide 8 €',
  ],
  [
    'what is chosen in the lists there, and no other entry',
    '<form><label>To <select><option>Me<option selected>Neighbour<option>Shop</select></label> <label>Hour <select><option>18:00<option>19:00</select></label> <button id=it>OK</button></form>',
    'To Neighbour Hour 18:00',
  ],
  [
    'the name of the list that it is an entry of',
    '<style>select, ::picker(select) { appearance: base-select }</style><label>To <select><option>Me<option id=it>Neighbour<option>Shop</select></label>',
    'To',
  ],
  [
    'the thing above its list',
    '<section><h2>Blue mug</h2><p>9 €</p><div><select><option>Small<option>Large</select> <button id=it>Buy</button></div></section>',
    'Blue mug · 9 € · Small',
  ],
  [
    'what its row doesn’t have, as a style marks it',
    '<style>.no::before { content: "✗ "; position: absolute }</style><ul><li class=no>Free to touch <button id=it>Drill</button></ul>',
    '✗ Free to touch',
  ],
  [
    'the thing, though it is a link',
    '<ul><li><a href=#1>Red lamp</a> 39 € <button id=it>Buy</button></li><li><a href=#2>Blue lamp</a> 29 € <button>Buy</button></li></ul>',
    'Red lamp 39 €',
  ],
  [
    'the plan above it, in a table',
    '<table><tr><th><th>Basic<th>Plus<tr><td>A month<td>5 €<td>15 €<tr><td><td><button>Choose</button><td><button id=it>Choose</button></table>',
    'Plus · A month 15 €',
  ],
  [
    'the plan above it, where another one is theirs already',
    '<table><tr><th><th>Basic<th>Plus<tr><td>A month<td>5 €<td>15 €<tr><td><td><button disabled>Your plan</button><td><button id=it>Switch</button></table>',
    'Plus · A month 15 €',
  ],
  [
    'the thing above it and “Back”',
    '<div style="display: flex; gap: 20px"><b>Red lamp</b><b>39 €</b></div><button>Back</button> <button id=it>Buy</button>',
    'Red lamp · 39 €',
  ],
  [
    'the plan above it, though the buttons are written the other way round',
    `<h1>Plans</h1>${['<p>Basic</p><p>Business</p>', '<p>5 €</p><p>15 €</p>'].map((two) => `<div style="display: grid; grid-template-columns: 200px 200px">${two}</div>`).join('')}
     <div style="display: flex; flex-direction: row-reverse; width: 400px"><p style="width: 200px"><button id=it>Choose</button></p><p style="width: 200px"><button>Choose</button></p></div>`,
    'Plans · Business · 15 €',
  ],
  [
    'the one title above two of its name, though it lies over the first',
    '<div style="display: flex"><h3>Luna lamp</h3></div><p><b>Free</b> returns within a month, whatever you <i>choose</i></p><p><button>Choose</button> <button id=it style="margin-left: 200px">Choose</button></p>',
    'Luna lamp · Free returns within a month, whatever you choose',
  ],
])('a control stands beside %s', async (_, markup, says) => {
  await page.setContent(style + markup)
  expect(await page.locator('#it').evaluate(aroundInPage)).toBe(says)
})

test('what a field suggests and what a banner says by turns are read, and no window that nobody has opened', async () => {
  const turns = ['visibility: hidden', 'opacity: 0', 'display: none'].map(
    (away, place) =>
      `<style>@keyframes t${place} { 0%, 99% { ${away} } }</style><p style="animation: t${place} 900s infinite">Banner ${place} says it</p>`,
  )
  await page.setContent(
    `${turns.join('')}<div style="visibility: hidden; animation: none">Delete it all? <i style="animation: t1 900s infinite">One moment please</i></div>
     <div style="display: none; animation: t1 900s infinite">Buy it now?</div><input list=all><datalist id=all><option value=4102 label="Starts at once, 38 kr"></datalist>`,
  )
  expect((await drawnIn(page))?.split('\n').toSorted()).toEqual([
    'Banner 0 says it',
    'Banner 1 says it',
    '{besides, or at another moment}',
    '{hidden?} 4102 Starts at once, 38 kr',
    '{hidden?} Banner 2 says it',
  ])
})

test('who reads on to a control leaps over nothing, however long a busy computer takes to draw', async () => {
  await page.setContent('<div style="height: 4000px"></div><button id=it>Take it</button>')
  const drawnAt = await page.evaluateHandle(() => {
    const places = [scrollY]
    const draw = requestAnimationFrame
    globalThis.requestAnimationFrame = (then) => {
      setTimeout(() => {
        places.push(scrollY)
        draw(then)
      }, 250)
      return 0
    }
    return places
  })
  await page.locator('#it').evaluate(readOn)
  const places = await drawnAt.jsonValue()
  const leaps = places.map((place, at) => place - (places[at - 1] ?? 0))
  expect(places.at(-1)).toBeGreaterThan(3000)
  expect(Math.max(...leaps)).toBeLessThanOrEqual(await page.evaluate(() => innerHeight))
})

test.each([
  ['a small box', 'height: 200px; overflow: auto', 'height: 300px'],
  ['a row of cards', 'width: 300px; overflow: auto; display: flex', 'flex: 0 0 400px; height: 90px'],
])('who goes on to a control within %s leaps over nothing there', async (_, box, part) => {
  const parts = Array.from(
    { length: 5 },
    (_, at) => `<p style="${part}">${at === 4 ? '<button id=it>Take it</button>' : at}</p>`,
  )
  await page.setContent(`<!doctype html><div id=box style="${box}">${parts.join('')}</div>`)
  const seen = await page.evaluateHandle(() => {
    const seen = new Set<string>()
    const look = new IntersectionObserver((all) => {
      for (const { isIntersecting, target } of all) if (isIntersecting) seen.add(target.textContent ?? '')
    })
    for (const one of document.querySelectorAll('p')) look.observe(one)
    return seen
  })
  expect(await page.locator('#it').evaluate(isOutOfSight)).toBe(true)
  await page.locator('#it').evaluate(readOn)
  expect(await page.locator('#it').evaluate(isOutOfSight)).toBe(false)
  expect(await seen.evaluate((all) => [...all].toSorted())).toEqual(['0', '1', '2', '3', 'Take it'])
})

test('a page that draws for longer than anybody waits is read on from there with the next press', async () => {
  await page.setContent('<div style="height: 9000px"></div><button id=it>Take it</button>')
  await page.evaluate(() => {
    let now = 0
    performance.now = () => (now += 4000)
  })
  const places: number[] = []
  const ends: boolean[] = []
  while (!ends.at(-1) && ends.length < 9) {
    ends.push((await page.locator('#it').evaluate(readOn)).isThere)
    places.push(await page.evaluate(() => Math.round(scrollY / innerHeight)))
  }
  await page.evaluate(() => void Reflect.deleteProperty(performance, 'now'))
  expect(ends.slice(0, 2)).toEqual([false, false])
  expect(ends.at(-1)).toBe(true)
  expect(places[1]! - places[0]!).toBeLessThan(5)
})

test('a page with thousands of links holds up no press', async () => {
  const links = Array.from(
    { length: 5000 },
    (_, place) => `<li><a href=#${place}><svg></svg></a> <b>Thing ${place}</b></li>`,
  )
  await page.setContent(`<main><div><button id=it>More</button></div><ul>${links.join('')}</ul></main>`)
  const took = await page.locator('#it').evaluate((control, text) => {
    // What else the machine does can only make it slower.
    const times = Array.from({ length: 5 }, () => {
      const start = performance.now()
      new Function('control', `(${text})(control)`)(control)
      return performance.now() - start
    })
    return Math.min(...times)
  }, String(aroundInPage))
  expect(took).toBeLessThan(500)
})
