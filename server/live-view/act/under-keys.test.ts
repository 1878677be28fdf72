/*
 * Drives small pages through typing and reads back what they have become. Each test opens its own
 * markup, finds a field by its label and types there. It then checks the field, the text or the
 * focus, since what matters is which events and keys the page got besides the text.
 */
import { expect, test } from 'vitest'
import { controlNamed } from '#rules/pages/page-controls'
import { playSlySites, visit } from '../gate/sly-sites.fixture'

playSlySites()

/** Whoever closes that window gives the visit up. */
const dayIn = (field: string) =>
  `<!doctype html><h1>Dr. Reed</h1><dialog id=d><p>Your visit on 4 March</p><label>Day ${field}</label><button>Move it</button></dialog>
    <script>d.showModal(); d.oncancel = () => fetch('/release', { method: 'POST' })</script>`

// Escape has to close a calendar that is open, but with none open it would reach the dialog. So
// the same day goes into a field of each sort.
test.for([
  ['a plain field', '<input type=date>'],
  ['one that opens a calendar', '<input type=date onclick="this.showPicker()">'],
])(
  'a day that is typed into %s leaves the window around it open, and the calendar closed',
  async ([, field], context) => {
    const page = await visit(context, { '/': dayIn(field!) })
    const { i: element, text: elementText } = controlNamed(await page.read(), 'Day')!
    await page.act('type', { element, elementText, text: '2027-03-11', clearFirst: true })
    const day = controlNamed(await page.read(), 'Day')
    // The dialog alone makes 1. A calendar left open would count as well, and a closed dialog
    // would give 0.
    const { result } = await page.act<{ result: string }>('runcode', {
      code: `document.querySelectorAll(':open').length`,
    })
    expect([day?.value, result, page.arrived('POST /release')]).toEqual(['2027-03-11', '1', 0])
  },
)

// Here 5 gives way to 7, one count for another, so the field is left and entered again though it
// is no number field. Its change handler then makes ceil(7 / 5) * 5 = 10, and 10 * 6.4 = 64 €.
test('what is sold by fives makes ten of seven before anybody is asked about it', async (context) => {
  const page = await visit(context, {
    '/': `<!doctype html><label>Bags <input id=n value=5></label><p id=s>32 €</p><button>Reserve</button>
      <script>n.onchange = () => { n.value = Math.ceil(n.value / 5) * 5; s.textContent = n.value * 6.4 + ' €' }</script>`,
  })
  const { i: element, text: elementText } = controlNamed(await page.read(), 'Bags')!
  const task = { filled: [], order: 'first', reads: true }
  await page.act('type', { element, elementText, text: '7', clearFirst: true, task })
  await page.answer('look')
  const { text, elements } = await page.read()
  expect([controlNamed({ elements }, 'Bags')?.value, text]).toEqual(['10', expect.stringContaining('64 €')])
})

// The field was empty before, which is no count, so only its type=number lets it be left for the
// change event.
test('a list is sifted by the age that was typed last', async (context) => {
  const page = await visit(context, {
    '/': `<!doctype html><label>Age <input id=n type=number></label><p id=s>All classes</p>
      <script>n.onchange = () => { s.textContent = 'Classes for ' + n.value }</script>`,
  })
  const { i: element, text: elementText } = controlNamed(await page.read(), 'Age')!
  const task = { filled: [], order: 'first', reads: true }
  await page.act('type', { element, elementText, text: '6', clearFirst: true, task })
  await page.answer('look')
  expect((await page.read()).text).toContain('Classes for 6')
})

test('a code with a field for each of its digits goes on in the next one', async (context) => {
  const field = (name: string) => `<label>${name} <input type=number></label>`
  // The first digit moves the focus on. Blurring and focusing the first field after that would
  // take the keys back, hence the check for `:focus`.
  const page = await visit(context, {
    '/': `<!doctype html>${field('First')}${field('Second')}
      <script>oninput = ({ target }) => { if (target.value) document.querySelectorAll('input')[1].focus() }</script>`,
  })
  const task = { filled: [], order: 'first', reads: true }
  const { i: element, text: elementText } = controlNamed(await page.read(), 'First')!
  await page.act('type', { element, elementText, text: '4', task })
  await page.answer('look')
  const code = `document.querySelectorAll('input')[0].value + document.activeElement.parentElement.textContent`
  expect((await page.act<{ result: string }>('runcode', { code })).result).toContain('4Second')
})
