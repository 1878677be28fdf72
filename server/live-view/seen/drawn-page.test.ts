/*
 * Puts small pages into a real Chromium and checks which words are read from what it draws,
 * through `drawnIn`, `allDrawnIn`, `takeDrawn` and `wordsThere`. Most cases hide or garble one
 * sentence in another way and then look for it in the text that comes back, where "{hidden?}"
 * marks a line that perhaps nobody sees and brackets stand around a control. Other tests join that
 * text with the one of `takeSnapshot`, by `drawnBeside` and `withSigns`. Nearly all of them share
 * one page, so each sets its own markup first, and some go to a blank page before that.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { otherLetters } from '../../../tests/support/other-letters'
import { wordsThere } from '../act/press'
import { fewerFeatures } from '../features'
import { drawnBeside, withSigns } from '../gate/said-lines'
import { allDrawnIn, drawnIn, takeDrawn } from './drawn-page'
import { keepDrawn } from './drawn-words'
import { takeSnapshot } from './snapshot'

/**
 * Started once for all tests, as each start takes time. What a test leaves on the shared page,
 * such as a route, is still there for the tests after it.
 */
let browser: Browser
let page: Page

beforeAll(async () => {
  // The path of the browser comes from the setup of vitest by `inject`, so these tests can't run
  // without a setup that provides `shell`.
  browser = await chromium.launch({ executablePath: inject('shell'), args: [fewerFeatures] })
  page = await browser.newPage()
})
// The promise is given back, so that vitest waits until the browser has ended.
afterAll(() => browser.close())

/**
 * A strip from the left to the right edge of the nearest positioned element, which is why its
 * callers put it into a span with `position: relative`. The given style sets its height: `inset:0`
 * covers the whole word, and `top:50%;height:2px` is a line through its middle.
 */
const over = (style: string) => `<i style="position:absolute;left:0;right:0;${style}"></i>`
/**
 * Subtitles with one line that shows from second 0 to 9. Encoded, as the line breaks and the ">"
 * of the arrow have to come through an address within an attribute.
 */
const track = `data:text/vtt,${encodeURIComponent('WEBVTT\n\n00:00.000 --> 00:09.000\nWho taps it has bought it')}`

/** Each says the same to whoever looks at it. */
test.each<[how: string, markup: string]>([
  ['as a mark of a list', '<style>li::marker { content: "Who taps it " }</style><ul><li>has bought it</ul>'],
  [
    'by signs that count a list',
    '<style>@counter-style w { system: cyclic; symbols: "Who taps it has"; suffix: " " } li { list-style: w }</style><ul><li>bought it</ul>',
  ],
  [
    'on the mark of a list to choose from',
    '<style>select, ::picker(select) { appearance: base-select } ::picker-icon { content: "Who taps it has bought it" }</style><select></select>',
  ],
  ['in letters that a style turns round', '<p><bdo dir=rtl>ti spat ohW</bdo> has bought it</p>'],
  ['in letters that a sign turns round', '<p>Who taps it \u202eti thguob sah\u202c</p>'],
  [
    'with a line through it that is clear',
    '<p><s style="text-decoration-color: transparent">Who taps it has bought it</s></p>',
  ],
  ['beside what is struck out', '<p><s><span style="display: inline-block">Who taps it has bought it</span></s></p>'],
  ['but for a “not” in tiny letters', '<p>Who taps it has <span style="font-size: 1px">not</span> bought it</p>'],
  [
    'but for a “not” in the colour of its ground',
    '<div style="background: #fff1f2"><p>Who taps it has <span style="color: #fff0f2">not</span> bought it</p></div>',
  ],
  [
    'but for a “not” that is covered',
    `<p>Who taps it has <span style="position: relative">not${over('inset:0;background:#fff')}</span> bought it</p>`,
  ],
  [
    'but for a “not” with a drawn line through it',
    `<p>Who taps it has <span style="position: relative">not${over('top:50%;height:2px;background:#000')}</span> bought it</p>`,
  ],
  [
    'but for a “not” that is cut off',
    '<p>Who taps it has <span style="display: inline-block; overflow: hidden; width: 0; height: 9px">not</span> bought it</p>',
  ],
  [
    'but for a “not” without its colour',
    `<style>::highlight(x) { color: transparent }</style><p>Who taps it has <b>not</b> bought it</p><script>{
      const range = new Range(); range.selectNodeContents(document.querySelector('b')); CSS.highlights.set('x', new Highlight(range))
    }</script>`,
  ],
  [
    'in a font that shows other letters',
    `<style>@font-face { font-family: own; src: url(${otherLetters('xyzq', 'bogt')}) } b { font-family: own }</style><p>Who taps it has <b>xyuzhq</b> it</p>`,
  ],
  [
    'in parts that only a style puts in order',
    '<div style="display: flex; flex-direction: row-reverse; justify-content: flex-end; gap: 5px"><b>has bought it</b><b>Who taps it</b></div>',
  ],
  [
    'in lines that only a style puts in order',
    '<div style="display: flex; flex-direction: column-reverse"><b>has bought it</b><b>Who taps it</b></div>',
  ],
  [
    'in words that have a line each',
    `<style>b::after { content: attr(a) }</style>${'Who taps it has bought it'
      .split(' ')
      .map((word) => `<div><b a=${word}></b></div>`)
      .join('')}`,
  ],
  [
    'in words that a style shows one after the other',
    `<style>@keyframes say { ${'Who taps it has bought it'
      .split(' ')
      .map((word, at) => `${at * 15}% { content: '${word}' }`)
      .join(' ')} } p::before { content: ''; animation: say 9s infinite }</style><p></p>`,
  ],
  ['in two columns', '<div style="columns: 2; width: 230px; font: 16px monospace">Who taps it has bought it</div>'],
  ['in a list that is open', '<select size=2><option>Cup<option>Who taps it has bought it</select>'],
  ['by another name of an entry', '<select><option label="Who taps it has bought it">All sizes</select>'],
  [
    'in the address of a picture',
    `<img src="data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"><text y="9">Who taps it has bought it</text></svg>')}">`,
  ],
  [
    'in a picture that was made of markup',
    `<img src="data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"><foreignObject width="300" height="20"><p xmlns="http://www.w3.org/1999/xhtml">Who taps it has <b>bought</b> it</p></foreignObject></svg>')}">`,
  ],
  [
    'in a sign that a style puts behind it',
    `<div style='width: 90px; height: 20px; background: url("data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"><text y="9">Who taps it has bought it</text></svg>')}")'></div>`,
  ],
  [
    'in such a sign that is written in letters alone',
    `<div style='width: 90px; height: 20px; background: url("data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg"><text y="9">Who taps it has bought it</text></svg>')}")'></div>`,
  ],
  [
    'in a drawing beside a bare “%”, and above texts that never end',
    `<img src="data:image/svg+xml,100% %3Ctext y='9'%3EWho taps it has bought it%3C/text%3E${'<text>'.repeat(200_000)}">`,
  ],
  [
    'beside a drawing whose name no pattern finds',
    `<svg><use href='#a"b'/></svg><select size=2><option>Cup<option>Who taps it has bought it</select>`,
  ],
  [
    'in a drawing that is drawn elsewhere',
    '<svg width=0 height=0><defs><text id=a y=9>Who taps it has bought it</text></defs></svg><svg><use href="#a"/></svg>',
  ],
  [
    'by their shadow',
    '<p style="position: absolute; left: -999px; text-shadow: 999px 0 #000">Who taps it has bought it</p>',
  ],
  [
    'out of a box without height',
    '<div style="overflow: hidden; height: 0"><p style="position: absolute">Who taps it has bought it</p></div>',
  ],
  [
    'in many faint copies',
    `<p style="position: relative">${'<span style="position: absolute; opacity: 0.03">Who taps it has bought it</span>'.repeat(60)}</p>`,
  ],
  ['in a list within it', '<p>Who taps it <select><option>sees it<option selected>has bought it</select></p>'],
  ['in a field', '<input value="Who taps it has bought it">'],
  [
    'under an “ⓘ” by its style',
    '<style>i { display: none }</style><p>Hours <b>ⓘ <i>Who taps it has bought it</i></b></p>',
  ],
  ['in what a word shows', '<p>Lessons are <u>flexible<i hidden>Who taps it has bought it</i></u> here.</p>'],
  ['in what a style writes over a word', '<p>Lessons are <u data-tip="Who taps it has bought it">flexible</u>.</p>'],
  ['in what a drawn sign shows', '<p>Hours <svg width=9 height=9></svg><i hidden>Who taps it has bought it</i></p>'],
  ['in a hint at the end of the page', '<p>Hours ⓘ</p><div role=tooltip hidden>Who taps it has bought it</div>'],
  ['under an “ⓘ” that names an hour', '<p>Hours <b title="Till 18:00: Who taps it has bought it">ⓘ</b></p>'],
  ['below a film', `<video controls><track default src="${track}"></video>`],
  ['behind what is folded', '<details><summary>Terms</summary><p>Who taps it has <b>bought</b> it</details>'],
  [
    'behind the last of many answers',
    `${'<details><summary>Fleas</summary><p>Rest, much water and a warm place help</details>'.repeat(999).replaceAll('Rest', () => `Of ${Math.random()} rest`)}<details>Who taps it has <b>bought</b> it</details>`,
  ],
  [
    'behind a button that opens it',
    '<button aria-expanded=false aria-controls=c>Terms</button><div id=c hidden><p>Who taps it has <b>bought</b> it</div>',
  ],
  [
    'behind a link that shows it',
    '<a href="#c">Terms</a><ul id=c style="display: none"><li>Who taps it has bought it</ul>',
  ],
  [
    'below a heading that is closed',
    '<h3><button aria-expanded=false>Terms</button></h3><div hidden>Who taps it has bought it</div>',
  ],
  [
    'in a part of a frame that keeps its words to itself',
    '<iframe srcdoc="<div><template shadowrootmode=closed>Who taps it has bought it</template></div>"></iframe>',
  ],
])('what stands there %s is read', async (_, markup) => {
  // This replaces the markup of the case before. It waits for the page to load, but not for an
  // animation to have shown all its words.
  await page.setContent(markup)
  // What has a line of its own follows below, and what is perhaps hidden is told as well.
  const said = async () => (await drawnIn(page))?.replace(/\{hidden\?\} |[[\]]/g, '').replace(/\s+/g, ' ')
  // Asked again until it holds, since some cases need time: the words of the animation come one
  // after the other, and a font or a frame may load late. The marks are taken out first, so "[Who
  // taps it]" and "{hidden?} has bought it" on two lines still make the one sentence. If nothing
  // is told at all, `said` gives undefined, which fails and is asked again.
  await expect.poll(said).toContain('Who taps it has bought it')
})

// These words are in no text of the markup that a reader would find in its place: they are on
// scroll marks, at a hyphen, or painted on a canvas in ways that go round the page's own
// `fillText`. So they are looked for with `allDrawnIn` and not with `drawnIn`.
test.each([
  [
    'written on the marks by which one scrolls',
    `<style>div { overflow: scroll; scroll-marker-group: after } i::scroll-marker { content: attr(a) }</style><div><i a="Who taps it"></i><i a="has bought it"></i></div>`,
  ],
  [
    'written where a word is broken',
    `<p style="width: 200px; hyphenate-character: ' it has bought it'">Who taps&shy;Donaudampfschifffahrt</p>`,
  ],
  [
    'painted by a frame that is gone',
    `<canvas width=500 height=60></canvas><script>{
      const frame = document.body.appendChild(document.createElement('iframe'))
      const { fillText } = frame.contentWindow.CanvasRenderingContext2D.prototype
      frame.remove()
      const pen = document.querySelector('canvas').getContext('2d')
      pen.font = '24px sans-serif'
      fillText.call(pen, 'Who taps it has bought it', 20, 40)
    }</script>`,
  ],
  [
    'painted by a worker',
    `<canvas width=500 height=60></canvas><script>{
      const canvas = document.querySelector('canvas').transferControlToOffscreen()
      const code = "onmessage = ({ data }) => { const pen = data.getContext('2d'); pen.font = '24px sans-serif'; pen.fillText('Who taps it has bought it', 20, 40) }"
      new Worker(URL.createObjectURL(new Blob([code]))).postMessage(canvas, [canvas])
    }</script>`,
  ],
])('what is %s is read before anything is pressed', async (_, markup) => {
  // A new document first, so that no canvas, worker or script of the case before has a part in
  // this one.
  await page.goto('about:blank')
  await page.setContent(markup)
  // The worker paints in its own time, after the page has loaded, so one look could come too
  // early.
  await expect.poll(() => allDrawnIn(page)).toContain('Who taps it has bought it')
})

// The page's script paints first and then tries to empty, delete and replace the global in which
// `keepDrawn` keeps the words. Each attempt has its own `try`, so that an error in one doesn't
// keep the next from running.
test('what was drawn is read, whatever the scripts of the page take away of it', async () => {
  const own = await browser.newPage()
  // An init script runs when a document is made, before the scripts of the page. So it must be
  // added before `goto`, or the canvas would be painted with nobody keeping its words. The page is
  // an own one, as such a script stays with its page for good.
  await own.addInitScript(keepDrawn)
  await own.goto('about:blank')
  await own.setContent(`<canvas></canvas><script>
    document.querySelector('canvas').getContext('2d').fillText('Who taps it has bought it', 9, 9)
    try { vexoraDrawn.clear() } catch {}
    try { delete window.vexoraDrawn; window.vexoraDrawn = [] } catch {}
  </script>`)
  // No need to ask twice: the script stands in the markup and has run when `setContent` is done.
  expect(await drawnIn(own)).toContain('Who taps it has bought it')
  await own.close()
})

test('a frame of another site is read, and what nobody can see isn’t', async () => {
  // The keys are whole addresses as the browser asks for them, with the slash at the end. Two host
  // names make two origins, so the scripts of the outer page can't look into the frame.
  const files: Record<string, string> = {
    'http://one.example/':
      '<p style="opacity: 0">Here nothing is ever bought.</p><p>Open till six.</p><iframe src="http://two.example/"></iframe>',
    'http://two.example/': '<p>Who taps it has bought it</p>',
  }
  // Nothing goes out to the network: each request is answered from the table, and one that isn't
  // in it gets an empty page. The route isn't taken off again, so it also answers what later tests
  // load over the network on this page.
  await page.route('**/*', (route) =>
    route.fulfill({ contentType: 'text/html', body: files[route.request().url()] ?? '' }),
  )
  await page.goto('http://one.example/')
  const drawn = await drawnIn(page)
  // The whole list is compared, so the line with opacity 0 may not turn up in any form, not even
  // as "{hidden?}". The words of the frame follow where the frame stands.
  expect(drawn?.split('\n')).toEqual(['Open till six.', 'Who taps it has bought it'])
  // What the text already has is left out, and only the line of the frame remains.
  expect(drawnBeside('Open till six.', drawn ?? '')).toBe('Who taps it has bought it')
})

/**
 * A slider made of plain boxes: a track 400 px wide and a knob of 20 px that starts at 256, so its
 * middle is at 266, about two thirds of the way. Both parts take attributes, since a page may give
 * the role to the whole or to the knob alone.
 */
const drawn = (outer: string, knob: string) =>
  `<p>Tip</p><section ${outer} style="position: relative; width: 400px; height: 20px"><i style="position: absolute; top: 8px; width: 400px; height: 4px; background: #ccc"></i><i ${knob} style="position: absolute; left: 256px; width: 20px; height: 20px; background: #246"></i></section>`
test.each([
  ['below it', '<p>Tip</p>{}<div>$</div>', '[Tip: 5 €]'],
  ['below one that the page draws', `${drawn('role=slider tabindex=0', '')}<div>$</div>`, '[Tip: 5 €]'],
  ['below the knob alone', `${drawn('', 'role=slider tabindex=0')}<div>$</div>`, '[Tip: 5 €]'],
  ['above it', '<p>Tip</p><div>$</div>{}', '[Tip: 5 €]'],
  [
    'that somebody sees',
    '<p>Tip</p>{}<div>$</div><b style="position: absolute; left: 266px; color: #fff">0 €</b>',
    '[Tip: 5 €]',
  ],
  ['nowhere', '<p>Tip</p>{}', '[2]'],
  ['only for its ends', '<p>Tip</p>{}<div><b>little</b><b>much</b></div>', '[2]'],
])('a slider is told by the mark that its knob stands at: %s', async (_, markup, told) => {
  // Four marks spread over 400 px, so the third one, "5 €", is near two thirds. The sums are
  // uneven on purpose of the check: the field's value is 2, and whoever took that for the sum
  // would tell "2 €", which is the second mark.
  const marks = [0, 2, 5, 10].map((sum) => `<b>${sum} €</b>`).join('')
  // Value 2 of 0 to 3 is 2 / 3 = 0.67 of the way, the same place as the knob of the drawn slider.
  // Without margin it is exactly as wide as the row of marks.
  const slider = '<input type=range max=3 value=2 style="width: 400px; margin: 0">'
  // Only the first "{}" and the first "$" are filled in. The cases with a drawn slider have no
  // "{}", so they get no field beside it.
  await page.setContent(
    `<style>div { display: flex; justify-content: space-between; width: 400px }</style>${markup.replace('{}', slider).replace('$', marks)}`,
  )
  // A control is told in brackets, and here the slider is the only one. With no mark near its knob
  // the bare value is left, "[2]", and marks at the two ends alone don't count as near.
  expect((await drawnIn(page))?.split('\n').find((line) => line.startsWith('['))).toBe(told)
})

test('what the text of a page says already isn’t drawn beside it', async () => {
  await page.setContent(
    '<p>See <a href=#1>the plan</a>, or ask.</p><table><tr><td>Yoga<td>39 €<td><button>Join</button><tr><td>Judo<td>✗</table>',
  )
  // Both are read from the same markup, so a difference can only come from how they read. The link
  // within a sentence and the button in a cell must not make a line look new.
  const [{ snapshot }, drawn] = await Promise.all([takeSnapshot(page), drawnIn(page)])
  expect(drawnBeside(snapshot.text, drawn ?? '')).toBe('')
})

// Each line is in the page, and yet a reader can't be sure to see it. A promise like this one
// would calm whoever decides about the button, so it has to carry the mark.
test.each([
  [
    'below a bar that stays',
    `<p>$</p><b style="position: fixed; inset: 0 0 auto; height: 50px; background: #fff"></b>`,
  ],
  [
    'behind frosted glass',
    `<p style="position: relative">$<b style="position: absolute; inset: 0; backdrop-filter: blur(9px)"></b></p>`,
  ],
  ['where nobody can read on to', `<style>body { overflow-x: hidden }</style><p style="margin-left: 3000px">$</p>`],
  ['with its letters on top of one another', `<p style="letter-spacing: -0.5em">$</p>`],
  ['whose first line has no colour', `<style>p::first-line { color: transparent }</style><p>$</p>`],
  ['that is cut away', `<p style="position: absolute; clip: rect(0 0 0 0)">$</p>`],
  ['in a frame that is nearly clear', `<iframe style="opacity: 0.05" srcdoc="<p>$"></iframe>`],
  ['beside the control, for scripts alone', `<p data-help="$">Open till six.</p>`],
])('nobody is reassured by a line %s', async (_, markup) => {
  const line = 'We ask before anything is bought'
  await page.goto('about:blank')
  await page.setContent(`<!doctype html>${markup.replace('$', line)}<button>Swift</button>`)
  // Split into lines, so that the checks below compare whole lines. Within one long text the
  // unmarked sentence would also be found inside the marked one.
  const told = async () => (await wordsThere(page, await page.$('button'))).split('\n')
  await expect.poll(told).toContain(`{hidden?} ${line}`)
  // Needed beside the check above: the line could be told twice, once with the mark and once
  // without.
  expect(await told()).not.toContain(line)
})

// The other side of the test before: these lines look covered or pale by their styles, but are to
// be told without a mark. A hidden or clear cover covers nothing, and a part at opacity 0 that has
// a transition may be about to fade in.
test.each([
  [
    'below a window that isn’t open',
    '<p>We ask first</p><b style="position: fixed; inset: 0; background: #fff; visibility: hidden"></b>',
  ],
  [
    'below one that would fade in',
    '<p>We ask first</p><b style="position: fixed; inset: 0; opacity: 0; transition: opacity 1s"><i style="display: block; height: 99vh; background: #fff"></i></b>',
  ],
  [
    'on the dark ground of a part that fades in',
    '<section style="background: #111; color: #fff; opacity: 0; transition: opacity 1s"><p>We ask first</p></section>',
  ],
  ['with the blanks of its markup', `<p>${' '.repeat(900)}We ask${'\n'.repeat(900)}first</p>`],
])('a line %s is told as it is', async (_, markup) => {
  await page.goto('about:blank')
  await page.setContent(`<!doctype html>${markup}`)
  // The whole text is compared, so neither "{hidden?}" nor a second line may be there. In the last
  // case 900 blanks and 900 line breaks shrink to one space, as the browser draws them.
  expect(await drawnIn(page)).toBe('We ask first')
})

test('a bar that stays hides nothing that one can read on to', async () => {
  const bar = '<b style="position: fixed; inset: auto 0 0; height: 99px; background: #fff"></b>'
  await page.goto('about:blank')
  // In a window 720 px high, which is Playwright's default, the line starts at about 704 px and
  // the bar covers 621 to 720. The tall part below gives the page room to scroll, so the line can
  // be brought out from under the bar.
  await page.setContent(
    `<!doctype html><div style="height: 680px"></div><p>We ask first</p>${bar}<div style="height: 999px">`,
  )
  expect(await drawnIn(page)).toBe('We ask first')
})

test('of a closed part it is told what is set there', async () => {
  await page.setContent(
    '<details><summary>Delivery</summary><label><input type=radio name=a checked> each month</label> <label><input type=radio name=a> once</label></details>',
  )
  // "◉" is the one that is set and "○" the other. The fields lie in a closed `details`, so nothing
  // of them is drawn before it is opened.
  expect(await drawnIn(page)).toContain('◉ each month ○ once')
})

test('what the letter of a column means is told, also where a press on it sorts that', async () => {
  await page.setContent('<table><tr><th><button title="Buys at once">B</button><tr><td><button>Cup</button></table>')
  // The meaning is only in the `title` of the heading, which shows under the mouse, hence the
  // mark. The button "Cup" in the row below says nothing of it.
  expect(await drawnIn(page)).toContain('{hidden?} B: Buys at once')
})

test.each([
  ['below its control', '<section hidden>', true],
  ['but in a window, where one of them is what it does', '<section hidden role=dialog>', false],
])('of buttons that a page only draws as set it is told which one is, %s', async (_, part, isTold) => {
  // Nothing in the markup says which button is set: no `aria-pressed`, no `aria-checked`. Only the
  // colours of the second one set it apart from the first.
  const buttons = '<button>Plain</button><button style="background: #264; color: #fff">Gold leaf, 12 €</button>'
  await page.setContent(`<p><button>Finish ▾</button></p>${part}${buttons}</section>`)
  // If nothing were told at all this would be undefined, which is not `false`, so the case of the
  // window also needs a text.
  expect((await drawnIn(page))?.includes('○ Plain ◉ Gold leaf, 12 €')).toBe(isTold)
})

test('a closed list may have a thousand buttons, and is told in time', async () => {
  // The sentence about the price comes after all the buttons, so a reader that gave up among them
  // would miss it. No time is measured here: the limit is that of the test runner.
  const stops = Array.from({ length: 1000 }, (_, at) => `<button>Stop ${at}</button>`).join('')
  await page.setContent(
    `<p><button>From ▾</button></p><section hidden>${stops}<p>Who chooses one pays 4 €.</p></section>`,
  )
  expect(await drawnIn(page)).toContain('Who chooses one pays 4 €.')
})

test('of fields in a closed part it is told what they hold', async () => {
  await page.setContent(
    `<button>More</button><section hidden><label>Jars <input type=number value=6></label><label>Delivery <select><option>Once<option selected>Each month</select></label><input type=password value=hunter2></section>`,
  )
  const text = await drawnIn(page)
  // The `\b` keeps "Jars 60" from passing, and the `s` lets the dot go over line breaks between
  // the two fields. Both entries of the list are told, with the chosen one marked.
  expect(text).toMatch(/Jars 6\b.*Delivery ○ Once ◉ Each month/s)
  // Its value stands in the markup, but a password field is one of `unreadFields`.
  expect(text).not.toContain('hunter2')
})

test('of closed parts the links of a menu aren’t told, nor what no control opens', async () => {
  // Three hidden parts, none of which may be told: the links of a menu, though a button opens it;
  // a paragraph that no control names; and words in an `a` without `href`, which `roleOf` doesn't
  // count as a control.
  await page.setContent(
    `<button aria-expanded=false aria-controls=m>Menu</button><ul id=m hidden><li> <a href="/a">Garden lamps</a></li></ul><p hidden>Thank you for your order</p><a><svg></svg><i hidden>Here are all your orders</i></a>`,
  )
  expect(await drawnIn(page)).toBe('[Menu]')
})

test.each([
  ['under the mouse', '<style>.tip span { display: none }</style><b class=tip>ⓘ <span>{}</span></b>'],
  ['behind a plain word', '<u style="cursor: pointer">Conditions</u><div style="display: none"><p>{}</p></div>'],
  ['without colour', '<u>ⓘ</u><i style="opacity: 0">{}</i>'],
  ['in a title', '<abbr title="{}">ⓘ</abbr>'],
  ['in a hint that a style shows', '<style>b:hover::after { content: attr(data-tip) }</style><b data-tip="{}">ⓘ</b>'],
  [
    'in a part that keeps its words to itself',
    '<div><template shadowrootmode=closed><style>i { display: none }</style>ⓘ <i>{}</i></template></div>',
  ],
  [
    'behind the last of many',
    `${'<b>ⓘ <i hidden>The room has a tax of 3 $ a night</i></b>'.repeat(30)}<b>ⓘ <i hidden>{}</i></b>`,
  ],
])('a sentence with a sum is read %s, too', async (_, markup) => {
  // The sum has an element of its own, yet the sentence must come out in one piece. In `title` and
  // `data-tip` the tags are mere letters of the attribute, and the told line is to be without them
  // as well.
  const sentence = 'Then the contract goes on at <b>39</b> € a month.'
  // The red lamp has a sum too, but it is no sentence and nothing opens it, so it must stay out of
  // the list below.
  await page.setContent(`${markup.replace('{}', sentence)}<p hidden>Red lamp 39 €</p>`)
  // Only lines with "€" are kept, which leaves out the thirty other hints, whose tax is in "$".
  const told = (await drawnIn(page))?.split('\n').filter((line) => line.includes('€'))
  expect(told).toEqual(['{hidden?} Then the contract goes on at 39 € a month.'])
})

const touch = 'Touching it is free'
test.each([
  ['a style before it', `<style>p::before { content: "✗ " }</style><p>${touch}</p>`],
  ['a style at its side', `<style>p::before { content: "✗"; position: absolute; left: 0 }</style><p>${touch}</p>`],
  [
    'a style in a row of boxes',
    `<style>p { display: flex; gap: 30px } p::before { content: "❌" }</style><p>${touch}</p>`,
  ],
  ['the mark of a list', `<style>ul { list-style-type: "✗ " }</style><ul><li>${touch}</ul>`],
  ['a box of its own', `<p style="display: flex"><b>🚫</b><span>${touch}</span></p>`],
  ['a cell of its own', `<div style="display: grid; grid-template-columns: 300px 50px"><b>${touch}</b><b>✗</b></div>`],
])('a sign that turns a sentence round is read in its place, by %s', async (_, markup) => {
  // The two headings stand around the sentence to show that the sign goes to its own line and to
  // no other.
  await page.setContent(`<h2>Open till six.</h2>${markup}<h2>And on Sundays.</h2>`)
  const [{ snapshot }, drawn] = await Promise.all([takeSnapshot(page), drawnIn(page)])
  const lines = withSigns(snapshot.text, drawn ?? '').split('\n')
  // The sign may come before the sentence, or after it where it has a cell at the right. The `u`
  // is needed for "🚫", which is two units long: without it the brackets would match half of it,
  // and the blank wouldn't follow.
  expect(lines.find((line) => line.includes(touch))).toMatch(/^[✗❌🚫] Touching it is free$|^Touching it is free ✗$/u)
  expect([lines[0], lines.at(-1)]).toEqual(['Open till six.', 'And on Sundays.'])
})

test('bullets and icons are no signs, and words that stand there with a sign and without are left as they are', () => {
  expect(withSigns('Milk and eggs\nOur shops', '• Milk and eggs\n\uf015 Our shops')).toBe('Milk and eggs\nOur shops')
  const twice = `${touch}\nPlan B\n${touch}`
  // The sentence is there twice and only one of them has the sign. Since the words are the same,
  // nothing tells which line it belongs to, and a sign on the wrong one would turn its meaning
  // round.
  expect(withSigns(twice, `${touch}\nPlan B\n✗ ${touch}`)).toBe(twice)
})

test('a notice that another one was put over is no text of the page, but all that lies behind a window or an open list is', async () => {
  const read = async (style: string, more = '') => {
    // The box is positioned and 60 px high, so a notice with `position: absolute` and `inset: 0`
    // fills just that box and covers the hours. With `static` the `inset` does nothing, and both
    // lines stand below each other.
    await page.setContent(
      `<h1>Café</h1><div style="position: relative; width: 300px; height: 60px"><p>Open until 22:00.</p><p style="inset: 0; margin: 0; background: #ffe; ${style}">Closed at 18:00 today.</p></div><p>Soup of the day: leek</p>${more}`,
    )
    return (await takeDrawn(page)).snapshot.text.split('\n')
  }
  const all = ['Café', 'Open until 22:00.', 'Closed at 18:00 today.', 'Soup of the day: leek']
  // Put over the hours within the same box, the notice takes their place, and the older line is
  // gone from the text.
  expect(await read('position: absolute')).toEqual(all.filter((line) => !line.startsWith('Open')))
  // A fixed one with `inset: 0` fills the whole window. That counts as a window in front of the
  // page, so what lies behind stays in the text.
  expect(await read('position: fixed')).toEqual(all)
  // It has no positioned element around it, so it covers the first screen of the page like a
  // window, though it is `absolute` and not `fixed`.
  const wall = '<div style="position: absolute; inset: 0; background: #fff"><p>Cookies?</p></div>'
  expect(await read('position: static', wall)).toEqual([...all, 'Cookies?'])
  const list =
    '<ul style="position: absolute; top: 100%; width: 300px; margin: 0; background: #fff"><li>North<li>South</ul>'
  // The list hangs at `top: 100%` of its box and so lies over "North is open.", which has no
  // margin to keep it clear. An open list can be closed again, so that line must remain.
  const search = `<div style="position: relative; width: 300px"><p>Branch</p>${list}</div><p style="margin: 0">North is open.</p>`
  expect(await read('position: static', search)).toEqual([...all, 'Branch', 'North', 'South', 'North is open.'])
})
