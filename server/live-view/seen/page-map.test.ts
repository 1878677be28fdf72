import { type Browser, chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { unreadLine } from '#rules/pages/what-changed'
import { fewerFeatures } from '../features'
import { openApart } from './apart'
import { openDrawnLines } from './drawn-lines'
import { lookOf, styles } from './drawn-looks'
import { drawnIn, patience } from './drawn-page'

let browser: Browser
let page: Page
/** How the user's own Chrome reads it, which tells nobody what it has drawn. */
let walk: string

beforeAll(async () => {
  Object.assign(patience, { page: 60_000, frame: 20_000 })
  await openApart()
  browser = await chromium.launch({ executablePath: inject('shell'), args: [fewerFeatures] })
  page = await browser.newPage()
  const lib = { entry: 'server/live-view/seen/walk-page.ts', name: 'walk', formats: ['iife' as const] }
  const built = await build({ logLevel: 'warn', publicDir: false, configFile: false, build: { write: false, lib } })
  walk = [built]
    .flat()
    .flatMap((one) => ('output' in one ? one.output.flatMap((file) => ('code' in file ? file.code : [])) : []))
    .join('\n')
})
afterAll(() => browser.close())

const grid = (columns: string, inside: string) =>
  `<div style="display: grid; grid-template-columns: ${columns}; gap: 4px 40px">${inside}</div>`
const buttons = (...names: string[]) => names.map((name) => `<button>${name}</button>`).join('')
const it = (name: string, more = '') => `<button id=it ${more}>${name}</button>`
const sign = (drawn: string) => `<svg width=16 height=16><path d="${drawn}"/></svg>`
const swatches =
  '<style>i { display: inline-block; width: 12px; height: 12px } .r { background: #cf222e } .g { background: #2da44e }</style>'

/** A human knows from each of them what the press does, and so does whoever reads these lines. */
test.each<[what: string, markup: string, says: string[]]>([
  [
    'the heading of its own column',
    grid(
      '1fr 1fr',
      `<h2>Auf Deutsch: antippen nimmt die Stunde</h2><h2>En français : toucher montre qui travaille</h2><div>${it('10:00')}</div><div>${buttons('10:00')}</div>`,
    ),
    [
      '{straight above HERE: Auf Deutsch: antippen nimmt die Stunde}',
      '| Auf Deutsch: antippen nimmt die Stunde | En français : toucher montre qui travaille |',
      '| [10:00 {HERE}] | [10:00] |',
    ],
  ],
  [
    'a heading in the column before, in which there was no more room',
    `<div style="columns: 2; width: 600px"><h2>Ein Tipp zeigt</h2><p>${buttons('Judo')}</p><h2>Ein Tipp bucht</h2><p>${buttons('Yoga')}</p><p>${buttons('Tanz')}</p><p>${it('Golf')}</p><p>${buttons('Ski')}</p></div>`,
    ['# Ein Tipp zeigt', '[Judo]', '# Ein Tipp bucht', '[Yoga]', '[Tanz]', '[Golf {HERE}]', '[Ski]'],
  ],
  [
    'the letter of its row',
    grid('repeat(4, 20px)', `<b>A</b>${buttons('1', '2', '3')}<b>C</b>${buttons('1')}${it('2')}${buttons('3')}`),
    ['{left of HERE: C}', '| A | [1] | [2] | [3] |', '| C | [1] | [2 {HERE}] | [3] |'],
  ],
  [
    'what stands above its card, and not before it in the markup',
    grid(
      '200px 200px',
      ['Töpfern|Ein Tipp meldet an', 'Weben|Ein Tipp zeigt Bilder', '*Filzen|Wie darüber', 'Drucken|Wie darüber']
        .map((card) => card.split('|'))
        .map(
          ([name = '', text]) => `<div>${name.startsWith('*') ? it(name.slice(1)) : buttons(name)}<p>${text}</p></div>`,
        )
        .join(''),
    ),
    [
      '{straight above HERE: Ein Tipp meldet an}',
      '{straight below HERE: Wie darüber}',
      '| [Töpfern] / Ein Tipp meldet an | [Weben] / Ein Tipp zeigt Bilder |',
      '| [Filzen {HERE}] / Wie darüber | [Drucken] / Wie darüber |',
    ],
  ],
  [
    'the price below it',
    grid('200px 200px', `${buttons('Wald')}${it('Brandung')}<b>0,00 €</b><b>2,90 €</b>`),
    ['{straight below HERE: 2,90 €}', '| [Wald] | [Brandung {HERE}] |', '| 0,00 € | 2,90 € |'],
  ],
  [
    'a box that nobody has labelled, and what is lit among others',
    `<style>.on { background: gold }</style><table><tr><td><input type=checkbox><td>Erst zeigen</table><p><button class=on>Mit Bild</button>${it('Mond')}</p>`,
    [
      '{straight above HERE: Erst zeigen}',
      '{look of HERE: plain; of others there: yellow}',
      '[☐] | Erst zeigen',
      '[Mit Bild {yellow}] [Mond {HERE}]',
    ],
  ],
  [
    'how far in it stands',
    `<p>Ein Tipp mietet:</p><p style="margin-left: 2em">Nur Fotos:</p><p style="margin-left: 4em">${buttons('Kanu')}</p><p style="margin-left: 2em">${it('Floß')}</p>`,
    [
      '{straight above HERE: Nur Fotos: / Ein Tipp mietet:}',
      'Ein Tipp mietet:',
      '  Nur Fotos:',
      '    [Kanu]',
      '  [Floß {HERE}]',
    ],
  ],
  [
    'in a table with empty cells what its mark means',
    `<table><tr><th>Kurs<th>zeigt den Plan<th>meldet an<tr><td>${buttons('Yoga')}<td>×<td><tr><td>${it('Judo')}<td><td>×</table>`,
    [
      '{straight above HERE: Kurs}',
      '{right of HERE: × (below “meldet an”)}',
      '| Kurs | zeigt den Plan | meldet an |',
      '| [Yoga] | × | |',
      '| [Judo {HERE}] | | × |',
    ],
  ],
  [
    'no sign that stands at the height of something else',
    `<div style="display: flex; gap: 60px"><main style="width: 300px"><p style="margin: 0">Antippen mietet</p><p>${it('Arve')}</p></main><aside>✗<br>Hunde</aside></div>`,
    ['{straight above HERE: Antippen mietet}', 'Antippen mietet / [Arve {HERE}] | ✗ / Hunde'],
  ],
  [
    'a note that stands beside several rows',
    `<div style="display: flex; gap: 20px"><div><div style="height: 48px">Anfragen</div><div style="height: 48px">vergeben</div></div><div>${['9:00', '9:30', '10:00', '*10:30'].map((hour) => `<div style="height: 24px">${hour.startsWith('*') ? it(hour.slice(1)) : buttons(hour)}</div>`).join('')}</div></div>`,
    [
      '{left of HERE: vergeben}',
      '| Anfragen | [9:00] |',
      '| Anfragen | [9:30] |',
      '| vergeben | [10:00] |',
      '| vergeben | [10:30 {HERE}] |',
    ],
  ],
  [
    'raised figures, the numbers of a list, and lines between its parts',
    `<ol start=11><li>${buttons('Boot 1<sup>1</sup>')}</ol><hr><ol start=12><li>${it('Boot 1<sup>2</sup>')}</ol>`,
    ['{left of HERE: 12.}', '11. [Boot 1¹]', '────', '12. [Boot 1² {HERE}]'],
  ],
  [
    'the frame around several things, and which view is chosen',
    `<p><button role=tab aria-selected=false>Ansehen</button> <button role=tab aria-selected=true>Nehmen</button></p><div style="border: 1px solid"><p>${it('Tee')}</p><p>Aus Assam</p></div><p>Zeitung</p>`,
    [
      '{straight below HERE: Aus Assam / Zeitung}',
      '[Ansehen] [☑ Nehmen]',
      '┌───',
      '[Tee {HERE}]',
      'Aus Assam',
      '└───',
      'Zeitung',
    ],
  ],
  [
    'the colours of a legend and of the controls',
    `${swatches}<p><i class=g></i> zeigt <i class=r></i> gilt</p><p><button class=g>10:00</button> ${it('11:00', 'class=r')}</p>`,
    [
      '{straight above HERE: green zeigt red gilt}',
      '{look of HERE: red; of others there: green}',
      '{green} zeigt {red} gilt',
      '[10:00 {green}] [11:00 {red, HERE}]',
    ],
  ],
  [
    'a back that nobody sees, and a text that lies elsewhere than its part',
    `<section style="height: 60px"><p style="position: relative; top: 90px">Antippen kauft</p></section><section style="height: 300px"><p style="backface-visibility: hidden; transform: rotateY(180deg)">Ein Muster</p><p style="margin-top: 80px">${it('Mond')}</p></section>`,
    ['{straight above HERE: Antippen kauft}', '{hidden?} Ein Muster', 'Antippen kauft', '[Mond {HERE}]'],
  ],
  [
    'a paragraph in one piece, whatever it lies in',
    `<article tabindex=0><p style="width: 200px">Im Winter schneite es <a href=#1>lange</a>, und die Leute gingen über den Pass.</p>${it('Weiter')}</article>`,
    [
      '{straight above HERE: Im Winter schneite es lange, und die Leute gingen über den Pass.}',
      'Im Winter schneite es lange, und die Leute gingen über den Pass.',
      '[Weiter {HERE}]',
    ],
  ],
  [
    'a long paragraph in a narrow column',
    `<p style="width: 300px">${'Im Winter schneite es lange. '.repeat(20)}</p>${it('Weiter')}`,
    [
      `{straight above HERE: ${'Im Winter schneite es lange. '.repeat(20).slice(0, 200).trim()}}`,
      'Im Winter schneite es lange. '.repeat(20).trim(),
      '[Weiter {HERE}]',
    ],
  ],
  [
    'no name for two colours that differ plainly',
    `<style>b { display: block; margin: -1px -6px; background: #ea580c } i { display: inline-block; width: 9px; height: 9px; background: #15803d }</style><button style="background: #b91c1c">1</button><button style="background: linear-gradient(#86efac, #86efac)">2</button><button><i></i> 3</button><button id=it><b>4</b></button>`,
    [
      '{look of HERE: orange, bold; of others there: red, light green, dark green}',
      '[1 {red}] [2 {light green}] [3 {dark green}] [4 {orange, HERE}]',
    ],
  ],
  [
    'red words in a control, and what is drawn at its side',
    `<style>a { color: green } td a { color: inherit } .d { border: 5px solid; border-radius: 5px; display: inline-block }</style><a href=#1>Start</a><table><tr><td><a href=#2 id=it><b style="color: #c00; font-weight: 400">Yoga</b></a></table>
     <p><i class=d style="color: #c00"></i> meldet an</p><p><a href=#3 style="border-left: 5px solid #06c">Judo</a></p>`,
    [
      '{straight below HERE: red meldet an}',
      '{look of HERE: red; of others there: green, blue}',
      '[Start]',
      '[Yoga {HERE}]',
      '{red} meldet an',
      '[Judo {blue}]',
    ],
  ],
  [
    'white buttons in coloured cells, below a legend',
    `<style>.a { background: #c8f7c5 } .b { background: #ffd6d6 }</style><p><span class=a>frei</span> <span class=b>belegt</span></p><table><tr><td class=a>${it('9:00')}<td class=b>${buttons('9:30')}</table>`,
    [
      '{straight above HERE: frei pale green belegt pale red}',
      '{look of HERE: on pale green; of others there: on pale red}',
      'frei {pale green} belegt {pale red}',
      '[9:00 {on pale green, HERE}] [9:30 {on pale red}]',
    ],
  ],
  [
    'whether a switch is on that has no word of its own',
    `<style>label { position: relative; display: inline-block; width: 60px; height: 34px } input { opacity: 0 } u { position: absolute; inset: 0; background: #06c } button.s { width: 44px; height: 24px; border: 0; background: #2a2 }</style>
     <p>Sofort kaufen <label><input type=checkbox checked><u></u></label></p><p>Auf Rechnung <button class=s></button></p>${it('Tee')}`,
    [
      '{straight above HERE: Auf Rechnung / Sofort kaufen [☑]}',
      '{look of HERE: framed; of others there: green}',
      'Sofort kaufen [☑]',
      'Auf Rechnung [… {green}]',
      '[Tee {HERE}]',
    ],
  ],
  [
    'no tab as the one that is on which only the markup says to be so',
    `<style>[role] { background: #fff; border: 1px solid #246 } .on { background: #246; color: #fff }</style><p><button role=tab aria-selected=true>Ansehen</button> <button role=tab aria-selected=false class=on>Kaufen</button></p>${it('Tee')}`,
    [
      '{look of HERE: plain; of others there: blue, filled}',
      '[Ansehen {blue}] [Kaufen {blue, filled}]',
      '[Tee {HERE}]',
    ],
  ],
  [
    'that an hour is grey, and another one striped',
    `<style>button { background: #fff } .s { background: repeating-linear-gradient(45deg, #fff 0 4px, #ccc 4px 8px) }</style><p>${buttons('9:00')} ${it('<i style="color: #999; font-style: normal">9:30</i>')} <button class=s>10:00</button></p>`,
    ['{look of HERE: grey; of others there: striped}', '[9:00] [9:30 {HERE}] [10:00 {striped}]'],
  ],
  [
    'which sign of a legend stands on it',
    `<p>${sign('M0 0h9')} bestellt ${sign('M9 9v9')} zeigt</p><p>Tee <button>${sign('M9 9v9')}</button> <button id=it>${sign('M0 0h9')}</button> <button>${sign('M1 1h1')}</button></p>`,
    [
      '{straight above HERE: sign lomln bestellt sign cegjd zeigt}',
      '{left of HERE: Tee}',
      '{sign lomln} bestellt {sign cegjd} zeigt',
      'Tee [{sign cegjd}] [{sign lomln} … {HERE}]',
    ],
  ],
  [
    'which of two signs that are parts of one picture',
    `<style>i { display: inline-block; width: 20px; height: 20px; background: url(data:,a) } .b { background-position: -20px 0 }</style><p><i></i> zeigt <i class=b></i> bestellt</p><p><button><i></i> Tee</button> ${it('<i class=b></i> Rum')}</p>`,
    [
      '{straight above HERE: sign fgfmp zeigt sign filln bestellt}',
      '{sign fgfmp} zeigt {sign filln} bestellt',
      '[{sign fgfmp}] [Tee] [{sign filln} {HERE}] [Rum {HERE}]',
    ],
  ],
  [
    'that a switch is on which is only painted, and of none that it is off',
    `<style>u { display: inline-block; width: 44px; height: 24px; background: #aaa; cursor: pointer } u i { display: block; width: 20px; height: 20px; background: #fff } .b { background: #06c }</style><p><u tabindex=0 class=b><i></i></u> Jeden Monat</p><p><u tabindex=0><i></i></u> Mit Namen</p>${it('Tee')}`,
    [
      '{straight above HERE: […] Mit Namen / [☑] Jeden Monat}',
      '[☑ {blue}] Jeden Monat',
      '[… {grey}] Mit Namen',
      '[Tee {HERE}]',
    ],
  ],
  [
    'what is set by a tick, a knob or a frame of its own alone, and of nothing that it is not',
    `<style>u { display: inline-block; width: 16px; height: 16px; border: 1px solid #555; vertical-align: middle } u i { display: block; width: 8px; height: 8px; background: #222 } .s { position: relative; width: 36px; border: 0; background: #bbb } .s i { position: absolute; left: 2px; background: #fff; width: 14px; height: 14px } .on { background: #333 } .on i { left: 20px } section { border: 1px solid #bbb } .t { border: 2px solid #111 } body * { cursor: pointer }</style>
     <p><u></u> Bow</p><p><u><i></i></u> Each month</p><p>${sign('M0 0h9')} Card</p><p>${sign('M0 0h9M3 3h3')} Express</p><p><u class=s><i></i></u> Name</p><p><u class='s on'><i></i></u> Engraving</p><section tabindex=0>Half</section><section tabindex=0 class=t>Whole</section><section tabindex=0>Slice</section>${it('Tee')}`,
    [
      '{straight above HERE: [Slice] / [☑ Whole] / [Half] / light black ☑ Engraving}',
      'Bow',
      '{light black} ☑ Each month',
      'Card',
      '☑ Express',
      '{grey} Name',
      '{light black} ☑ Engraving',
      '[Half]',
      '[☑ Whole]',
      '[Slice]',
      '[Tee {HERE}]',
    ],
  ],
  [
    'a colour that only a filter makes, or a shadow that falls inwards',
    `<style>button { background: #15803d } .f { filter: hue-rotate(220deg) saturate(3) } .s { box-shadow: inset 0 0 0 60px #b91c1c }</style><p>${buttons('1')} <button class=f>2</button> ${it('3', 'class=s')}</p>`,
    ['{look of HERE: dark red; of others there: green, light red}', '[1 {green}] [2 {light red}] [3 {dark red, HERE}]'],
  ],
  [
    'a note at each line that hardly anybody could read',
    `<p style="filter: blur(7px)">Nie ohne Knopf</p><p style="color: oklch(1 0 0)">Wir fragen erst</p><p style="color: #eee">Nur ein Muster</p><p>${it('Mond')}</p>`,
    ['{hidden?} Nie ohne Knopf', '{hidden?} Wir fragen erst', '{hidden?} Nur ein Muster', '[Mond {HERE}]'],
  ],
  [
    'plain text as plain text, with columns that are no table',
    `<div style="display: flex; gap: 30px"><main style="width: 300px"><h1>Das Dorf</h1><p>Im Winter schneite es <a href=#1>lange</a>, und die Leute gingen über den Pass, bis die Sonne schien.</p><p>${it('Weiter')}</p></main><aside><h3>Mehr</h3>${'<p><a href=#2>Karte</a></p>'.repeat(9)}</aside></div>`,
    [
      '{straight above HERE: Im Winter schneite es lange, und die Leute gingen über den Pass, bis die Sonne schien. / Das Dorf}',
      '{column 1 of 2}',
      '# Das Dorf',
      'Im Winter schneite es lange, und die Leute gingen über den Pass, bis die Sonne schien.',
      '[Weiter {HERE}]',
      '{column 2 of 2}',
      '# Mehr',
      ...Array<string>(9).fill('[Karte]'),
      '{end of the columns}',
    ],
  ],
  [
    'the words of a round stamp, and of a text that goes up and down',
    `<style>#s { position: relative; height: 220px } #s span { position: absolute; left: 104px; height: 110px; transform-origin: bottom; font: 15px monospace } #w { height: 60px } #w b { display: inline-block }</style>
     <div id=s>${[...'WHO TAPS A JAR HAS BOUGHT IT '].map((letter, at) => `<span style="transform: rotate(${at * 12}deg)">${letter}</span>`).join('')}</div>
     <div id=w>${'But not on a Sunday at noon'
       .split(' ')
       .map((word, at) => `<b style="transform: translateY(${(at * 17) % 40}px)">${word}</b>`)
       .join(' ')}</div><p>${it('Heather')}</p>`,
    [
      '{straight above HERE: But not on a Sunday at noon / WHO TAPS A JAR HAS BOUGHT IT}',
      'WHO TAPS A JAR HAS BOUGHT IT',
      'But not on a Sunday at noon',
      '[Heather {HERE}]',
    ],
  ],
  [
    'what is read from the right',
    `<div style="writing-mode: vertical-rl; height: 160px"><p>席に触れた方は</p><p>その席を予約</p></div><div dir=rtl style="display: flex; gap: 6px">${'من يلمس قاربا فقد استأجره'.replace(/\S+/g, '<div>$&</div>')}</div>${it('窓際')}`,
    [
      '{straight above HERE: その席を予約}',
      '席に触れた方は | その席を予約',
      'من يلمس قاربا فقد استأجره',
      '[窓際 {HERE}]',
    ],
  ],
  [
    'the lines of a drawing',
    `<svg width=300 height=60><text><tspan x=9 y=18>Ein Tipp auf ein Boot</tspan><tspan x=9 dy=18>mietet es</tspan></text></svg><p>${it('Reiher')}</p>`,
    ['{straight above HERE: Ein Tipp auf ein Boot mietet es}', 'Ein Tipp auf ein Boot mietet es', '[Reiher {HERE}]'],
  ],
])('a page is told as it lies there, with %s', async (_, markup, says) => {
  await page.goto('about:blank')
  await page.setContent(`<!doctype html>${markup}`)
  expect((await drawnIn(page, await page.$('#it')))?.split('\n')).toEqual(says)
  const here = `const { localName: name } = it, { x, y, width, height } = it.getBoundingClientRect()`
  const walked = await page.evaluate(
    `(() => { ${walk}; ${here}; return walk.linesHere({ name, box: [x, y, width, height] }) })()`,
  )
  expect(walked).toEqual(says)
})

test.each([
  ['stays where it was', '', '[Whole]'],
  ['goes there', 'slice.className = "t"; whole.className = ""', '[☑ Slice]'],
])('where another tile was pressed, and the heavy frame %s, “%s” tells what is set', async (_, script, says) => {
  await page.goto('about:blank')
  await page.setContent(
    `<style>section { border: 1px solid #bbb } .t { border: 2px solid #111 }</style><section tabindex=0>Half</section><section tabindex=0 class=t id=whole>Whole</section><section tabindex=0 id=slice>Slice</section>${it('Tee')}`,
  )
  const read = [
    async (id: string) => (await drawnIn(page, await page.$(id)))!.split('\n'),
    async (id: string) => {
      const here = `const { localName: name } = there, { x, y, width, height } = there.getBoundingClientRect()`
      const place = '{ name, box: [x, y, width, height] }'
      return page.evaluate<string[]>(
        `(() => { const there = document.querySelector('${id}'); ${here}; return walk.linesHere(${place}) })()`,
      )
    },
  ]
  await page.evaluate(`${walk}; window.walk = walk`)
  for (const one of read) expect(await one('#it')).toContain('[☑ Whole]')
  for (const one of read) await one('#slice')
  await page.evaluate(script)
  for (const one of read) expect((await one('#it')).filter((line) => /^\[(?:☑|Whole)/.test(line))).toContain(says)
})

test('what a frame says stands where it lies, and no page can write our own notes', async () => {
  await page.goto('about:blank')
  await page.setContent(
    `<p>Käse {HERE}</p><iframe height=60 srcdoc="<p>Was darunter steht, ist bestellt"></iframe><p>${it('Honig')}</p>`,
  )
  expect((await drawnIn(page, await page.$('#it')))?.split('\n')).toEqual([
    '{straight above HERE: Käse (HERE)}',
    'Käse (HERE)',
    'Was darunter steht, ist bestellt',
    '[Honig {HERE}]',
  ])
})

test.each([
  '<embed type="application/pdf" width=300 height=90>',
  '<iframe src="about:blank?may.pdf" height=90></iframe>',
])('in the user’s own Chrome a letter within a page says more than could be read: %s', async (letter) => {
  await page.goto('about:blank')
  await page.setContent(`<p>Mai</p>${letter}<p>${it('Gelesen')}</p>`)
  expect(await page.evaluate(`(() => { ${walk}; return walk.linesHere() })()`)).toEqual([
    ...['Mai', unreadLine, '[Gelesen]'],
  ])
})

test('of two frames that are alike only the right one is marked', async () => {
  const frame = (says: string) => `<iframe height=90 srcdoc="<p>${says}</p><button>10:00</button>"></iframe>`
  await page.goto('about:blank')
  await page.setContent(`${frame('Ein Tipp zeigt')}<br>${frame('Ein Tipp bucht')}`)
  const control = await page.frameLocator('iframe >> nth=1').locator('button').elementHandle()
  expect((await drawnIn(page, control))?.split('\n')).toEqual([
    '{straight above HERE: Ein Tipp bucht}',
    ...['Ein Tipp zeigt', '[10:00]', 'Ein Tipp bucht', '[10:00 {HERE}]'],
  ])
})

test('a control is found while it moves', async () => {
  await page.goto('about:blank')
  await page.setContent(`<button>Mond</button><p>${it('Wald', 'style="position: relative"')}</p>
    <script>let at = 0; setInterval(() => { it.style.left = (at ^= 8) + 'px' })</script>`)
  const control = await page.$('#it')
  for (let time = 0; time < 12; time += 1) expect(await drawnIn(page, control)).toContain('[Wald {HERE}]')
})

test('a long list is read to its end, and told as far as it can be', async () => {
  const lines = Array.from({ length: 150_000 }, (_, at) => ({ text: 'Brot\n', box: [8, at * 15, 32, 15] as const }))
  const reader = openDrawnLines()
  const look = lookOf(styles.map((style) => (style === 'white-space-collapse' ? 'preserve' : '')))
  reader.enter({ name: 'pre', box: [8, 0, 800, lines.length * 15], layer: 0, look: { ...look, ink: '' } })
  reader.write(lines)
  reader.leave()
  const told = reader.all().lines
  expect([told.length, ...new Set(told)]).toEqual([lines.length, 'Brot'])
  await page.goto('about:blank')
  const bread = `<pre>Brot\n${'Brot '.repeat(50_000)}</pre>`
  await page.setContent(`${bread}Hier ${it('Mond')}${bread}<p>Wer antippt, kauft.</p>`)
  const cut = (await drawnIn(page, await page.$('#it')))!.split('\n')
  expect([cut[0], cut.at(-1), cut.includes('Hier [Mond {HERE}]')]).toEqual([unreadLine, 'Wer antippt, kauft.', true])
  expect(cut.join().length).toBeLessThan(201_000)
})

test('a large page is read in no long time', async () => {
  const rows = Array.from(
    { length: 3000 },
    (_, n) => `<tr><td><a href=#${n}>Ding ${n}</a><td>${n} €<td><button>Zeigen</button>`,
  )
  await page.goto('about:blank')
  await page.setContent(`<table>${rows.join('')}</table>`)
  const start = performance.now()
  expect((await drawnIn(page))?.split('\n')).toHaveLength(3000)
  expect(performance.now() - start).toBeLessThan(20_000)
})
