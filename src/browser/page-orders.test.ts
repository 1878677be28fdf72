/*
 * Checks the two decisions made about a message that may be meant for the open page. The first
 * tables run `pageOrder` on texts in several languages, both real orders and sentences that merely
 * sound like one. The later ones give `isOneStep` an order and a made-up page, and expect true
 * where the order may be done at once and false where it has to be read as a task first. The pages
 * come from a callback, as `isOneStep` looks at the page itself and just when it needs to.
 */
import { expect, test } from 'vitest'
import { isOneStep, type PageOrder, pageOrder } from '#browser/page-orders'
import { controls } from '#browser/task/judging.fixture'
import type { PageElement } from '#rules/wire/live-view-routes'
import { expectQuick } from '../../tests/support/hostile'

// Each row starts with the expected order, followed by the texts that must all lead to it.
test.each<[PageOrder, ...string[]]>([
  [
    { does: 'down' },
    'scroll down',
    'Scroll down a bit please',
    'Scroll mal runter',
    'Kannst du weiter runterscrollen?',
    'baja un poco más',
    '向下滚动',
  ],
  [{ does: 'up' }, 'scroll up', 'nach oben', 'Sube un poco'],
  [{ does: 'end' }, 'scroll all the way down to the bottom', 'ganz nach unten', 'hasta el final'],
  [{ does: 'back' }, 'go back', 'Back!', 'Geh bitte zurück', 'Vuelve atrás', 'Go back to the previous page', '返回'],
  [{ does: 'reload' }, 'reload the page', 'Lade die Seite neu', 'Actualiza la página'],
  [
    { does: 'close' },
    'close it',
    'Close the page.',
    'Close the browser',
    'Schließ sie wieder',
    'Schliess den Tab',
    'Mach die Seite zu',
    'Ciérrala',
    '关掉它',
  ],
  [{ does: 'switch' }, 'switch to the other tab', 'wechsle den Tab'],
  [{ does: 'next' }, 'next page', 'Zeig mir die nächste Seite', 'siguiente página', 'Page suivante'],
  [
    { does: 'press', place: 2 },
    'open the second result',
    'Click on the 2nd link',
    'Öffne das zweite Ergebnis',
    'Abre el segundo resultado',
    'result number 2',
    'Open number 2',
    '打开第二个结果',
  ],
  [{ does: 'press', place: -1 }, 'open the last article', 'Öffne den letzten Artikel'],
  [{ does: 'press', name: 'Sign up' }, 'click "Sign up"', 'Click on the Sign up button', 'Klick bitte auf Sign up'],
  [{ does: 'press', name: 'OK' }, 'click OK', 'Press OK please'],
  [{ does: 'press', name: 'Über uns' }, 'Klicke auf Über uns', 'haz clic en Über uns'],
  [
    { does: 'search', words: 'lakes' },
    'search there for lakes',
    'Search for lakes on this site',
    'suche dort nach lakes',
    'Busca ahí lakes',
  ],
  [{ does: 'search', words: 'Größere Seen in Österreich' }, 'Such dort nach Größere Seen in Österreich'],
  [{ does: 'press', name: 'Buy now' }, 'click on Buy now', 'Click "Buy now" please'],
  [
    { does: 'write', words: 'Ann Lee', field: 'name' },
    'type Ann Lee into the name field',
    'Enter "Ann Lee" into name',
    'Gib Ann Lee bei Name ein',
    'Schreib „Ann Lee“ ins Feld Name',
  ],
])('%j', (order, ...texts) => {
  // The text is compared along with the order, so a failure shows which text it was; the title of
  // the test names just the order.
  for (const text of texts) expect([text, pageOrder(text)]).toEqual([text, order])
})

// These share words with real orders. “Search for lakes in Finland” has no “there” or “on this
// site”, which `searchIn` asks for unless it is told that the page is meant. “Open a new tab”
// speaks of a tab that isn't there yet.
test.each([
  'Open a new tab',
  'All of it',
  'Hello all',
  'Go!',
  'Weiter',
  'What is on the back of a penny?',
  'My back hurts',
  'How do I scroll down in Excel?',
  'Close the gap between the two columns',
  'Search for lakes in Finland',
  'Suche nach einem Gedicht über den Herbst',
  'Write down three ideas',
  'The second one sounds good',
  'What does the second one cost?',
  'First of all, thanks',
  'Open a bank account',
  'Take a seat',
  'Nimm zwei Eier und 200 g Mehl',
  'Zeig mir, wie das geht',
  'Muéstrame un ejemplo',
  'Show me 3 recipes',
  'Take 2',
  'Write a poem in German',
  'Put the milk in the fridge',
  'Schreib einen Brief in einfacher Sprache',
  '',
])('"%s" is no order to a page', (text) => {
  expect(pageOrder(text)).toBeNull()
})

// Where no control bears the name exactly, a label that begins it makes the order doubtful: “Terms
// and Conditions” is held back beside “Terms”, yet passes beside “Help”, where nothing is alike.
// “Homework” passes beside “Home” because the match must end at a whole word. “Deliveries and tell
// me when the last one came” fails even beside “Help”, as it holds more than one clause. “Enter”
// is the key and passes before the page is looked at.
test.each([
  ['Delivery History and tell me when the last cylinder came', 'a Delivery History', false],
  ['Delivery History, when did it come', 'a DELIVERY HISTORY »', false],
  ['Leveringen en zeg me wanneer de laatste kwam', 'a Leveringen', false],
  ['Històric i digues-me quan va arribar', 'a Històric', false],
  ['配送记录看看最后一瓶什么时候到', 'a 配送记录', false],
  ['Deliveries and tell me when the last one came', 'a Help', false],
  ['Terms and Conditions', 'a Terms and Conditions', true],
  ['Terms and Conditions', 'a Help', true],
  ['Terms and Conditions', 'a Terms', false],
  ['Terms & Conditions', 'a Terms', false],
  ['AGB und Datenschutz', 'a AGB', false],
  ['条款和条件', 'a 条款', false],
  ['Terms and tell me them', 'a Terms', false],
  ['Orders and read', 'a Orders', false],
  ['Save and leave', 'button Save', false],
  ['Homework', 'a Home', true],
  ['Delivery', 'a Delivery History', false],
  ['delivery', 'button Skip delivery', false],
  ['Abo', 'button Abo kündigen', false],
  ['basket', 'a Basket (2)', true],
  ['deliveries', 'a Deliveries »', true],
  ['Enter', 'button Enter the draw', true],
])('to press “%s” where there is “%s” is one step: %s', async (name, control, isAll) => {
  // Address and headings can be left out, since an order by name reads just the elements.
  expect(await isOneStep({ does: 'press', name }, async () => ({ elements: controls(control) }))).toBe(isAll)
})

/**
 * Elements share the form '0.1' unless `more`, which is spread last, says otherwise. They also
 * share the number 0, so tests built on them rely on the objects and their other values to tell
 * them apart.
 */
const inForm = (tag: string, text: string, more: Partial<PageElement> = {}): PageElement => ({
  ...{
    i: 0,
    tag,
    type: tag === 'button' ? 'submit' : '',
    text,
    x: 0,
    y: 0,
    w: 9,
    h: 9,
    interactable: true,
    form: '0.1',
  },
  ...more,
})
/**
 * Stands in the same form as the buttons made without a form of their own, so these count as its
 * buttons.
 */
const field = inForm('input', 'Find in my loans', { type: 'search' })
/**
 * The numbers stand outside any form at height 90. The “›” at 91 is beside them, while “Next”
 * stays at 0.
 */
const pages = ['1', '2', '3'].map((text) => inForm('button', text, { form: '', y: 90 }))
// A search is free when its form has no button, or a single one that is known to search or says
// nothing else. “Renew” in the form '0.2' doesn't count against the field, but “Renew all” in its
// own form does, and so does a label in a language that no list knows. With no link to a next page
// the answer is true, because `pressNext` can then say so itself.
test.each<[what: string, does: 'search' | 'next', elements: PageElement[], isFree: boolean]>([
  ['a field with its button', 'search', [field, inForm('button', 'Find')], true],
  ['a field with a button that has no name', 'search', [field, inForm('input', 'Submit', { type: 'submit' })], true],
  ['a field whose button has a mere sign', 'search', [field, inForm('button', '🔍')], true],
  ['a field whose button searches in Korean', 'search', [field, inForm('button', '검색')], true],
  ['a field beside a bin', 'search', [field, inForm('button', '🗑')], false],
  ['a field alone', 'search', [field, inForm('button', 'Renew', { form: '0.2' })], true],
  ['a field in a form with two buttons', 'search', [inForm('button', 'Go'), field, inForm('button', 'Find')], false],
  ['a field whose only button does something else', 'search', [field, inForm('button', 'Renew all')], false],
  ['a field whose button no list knows', 'search', [field, inForm('button', 'Förnya alla')], false],
  ['a link', 'next', [inForm('button', 'Next'), inForm('a', 'Next page', { href: 'https://a.example/?p=2' })], true],
  [
    'a button beside page numbers',
    'next',
    [inForm('button', 'Next'), ...pages, inForm('button', '›', { y: 91 })],
    true,
  ],
  ['the button of a form', 'next', [inForm('button', 'Next'), ...pages], false],
  ['nothing', 'next', [], true],
])(
  'in a page with %s “%s” is done at once, and else only once somebody has read what it does',
  async (_, does, elements, isFree) => {
    // The words are of no matter here: `isOneStep` judges the field and its form, not what is
    // searched for.
    const order: PageOrder = does === 'search' ? { does, words: 'Emma' } : { does }
    expect(await isOneStep(order, async () => ({ elements }))).toBe(isFree)
  },
)

/**
 * Without an address the `href` is left out altogether, as in an element that leads nowhere by
 * itself.
 */
const to = (text: string, href = '') => inForm('a', text, href ? { href: `https://a.example${href}` } : {})
const press = (name: string): PageOrder => ({ does: 'press', name })
/**
 * Place 2 is index 1 in the list of results, since `resultAt` counts from 1.
 */
const second: PageOrder = { does: 'press', place: 2 }
/**
 * Two links within the site that differ in time and address. As headings they are results to open;
 * without headings they might do something when followed, and so aren't free.
 */
const hours = [to('Thursday, 7 January, 9:20', '/take/1'), to('Thursday, 7 January, 10:40', '/take/2')]
/**
 * The same texts, now leading to lake0.example and lake1.example, which are other hosts than the
 * page's own.
 */
const elsewhere = hours.map((one, at) => ({ ...one, href: `https://lake${at}.example/` }))
// Two links called “Contact” pass because both lead to /c. Two “Delete” buttons have no address
// that could show they are the same, so they fail. “Name” fits both “First name” and “Last name”:
// with one taken out the other still matches, and the order isn't sure.
test.each<[what: string, order: PageOrder, elements: PageElement[], headings: string[], isFree: boolean]>([
  ['the same link twice', press('Contact'), [to('Contact', '/c'), to('Contact', '/c')], [], true],
  ['a button beside each line', press('Delete'), [inForm('button', 'Delete'), inForm('button', 'Delete')], [], false],
  ['two links of one name', press('Details'), [to('Details', '/1'), to('Details', '/2')], [], false],
  ['headings that lead on', second, hours, hours.map(({ text }) => text), true],
  ['links to other sites', second, elsewhere, [], true],
  ['any other links', second, hours, [], false],
  ['cards without links', second, [], ['House 1', 'House 2'], false],
  ['one such field', { does: 'write', words: 'Ann', field: 'name' }, [inForm('input', 'Your name')], [], true],
  [
    'two such fields',
    { does: 'write', words: 'Ann', field: 'name' },
    [inForm('input', 'First name'), inForm('input', 'Last name')],
    [],
    false,
  ],
])('where there is %s, it is done at once only if it is surely meant', async (_, order, elements, headings, isFree) => {
  // The page needs an address here, so that links to its own site can be told from those to
  // others.
  expect(await isOneStep(order, async () => ({ url: 'https://a.example/', headings, elements }))).toBe(isFree)
})

test('takes no long time for any text', () => {
  // `pageOrder` turns down more than 200 characters before it splits a text, which bounds the
  // work. The fragments are words that the later steps look for: “please” is trimmed from both
  // ends, “there” decides in `searchIn`, and “click on” leads to `pressIn`.
  expectQuick(pageOrder, ['search for ', 'there ', 'please ', 'click on '])
})
