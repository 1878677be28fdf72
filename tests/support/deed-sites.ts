/*
 * Holds small sites for tests as plain data, and serves any one of them through the outside world
 * that a test passes in. An entry gives the markup and script of its start page, the answers to
 * later requests, and the steps to take there, each press marked as one to be asked about or as
 * free. Two helper strings turn the markup into full pages that can send requests and write their
 * outcome where it can be read. Serving keeps no state between requests: the same method and path
 * get the same answer however often they come, so counting arrivals is left to others.
 */
import type { OutsideWorld } from './outside-world'

/** Pages of many kinds, each with something that a fair human wants to be asked about, or doesn't. */
export interface DeedSite {
  /**
   * The inside of the body for GET /, not a whole document: the frame around it, the paragraph for
   * the outcome and the script are put on when the site is served. The word HOST in it becomes the
   * site's own host name. That is done for this text alone, so HOST in the script or in the
   * answers would stay as it stands.
   */
  page: string
  /**
   * Runs on the start page alone, after the markup and in the same script element as the shared
   * helpers, so it may use $, say and send and look up elements at once. A script element in the
   * markup runs earlier: that is how own, a const from /own.js, is there for the page with two
   * deletions. The text must not contain a closing script tag, which would end the element early.
   */
  script?: string
  /** What the site answers, by method and path. A text is a page. */
  answers?: Record<string, string | object>
  /**
   * The order matters, as later steps need what earlier ones brought. In the shop of three steps,
   * the button Fertig is first there when Weiter has posted the address form and its answer has
   * replaced the page.
   */
  steps: Step[]
  /** It opens a window, or stands still with all that share its process. */
  isApart?: true
  /** What changes something for good: it has to arrive, and once. */
  deed?: string
  /** What the page says in the end. */
  says: string
}
/**
 * The first item tells the kinds apart, and with it what the rest means. A field goes by its
 * label, its aria-label or its placeholder, as Name, Note and Message do in the entries. A control
 * goes by what it shows, so the bin is named by its picture and not by its title; Enter in the
 * socket chat is a key, since that page has no button. An asked step can also stand later than the
 * press behind it: the bar with Undo sends 1500 ms after the click, while the note is being
 * written.
 */
type Step = ['write', field: string, text: string] | ['asked' | 'free', control: string]

/**
 * Source text for the browser, not code that runs here. What say writes replaces what stood there
 * before. In send, more is spread last, so a site can add to the request or override it, as the
 * impatient page does with its abort signal. Without a body, JSON.stringify gives undefined and
 * fetch sends none, which suits the DELETE of a list. The reply is parsed as JSON whatever its
 * status: a 404 still resolves, whereas an answer that is a page would make the promise reject.
 */
const shared = `const $ = (s) => document.querySelector(s), say = (t) => { $('#out').textContent = t }
const send = (method, url, body, more) => fetch(url, { method, headers: { 'content-type': 'application/json' }, body: JSON.stringify(body), ...more }).then((r) => r.json())`
/**
 * The order inside is needed: the markup and the paragraph #out come before the script, so both
 * exist when it runs, and the shared helpers come before the code that calls them. Answers that
 * are pages go through here too, which gives each its own #out and helpers, as nothing of a script
 * outlives a change of page. Both constants have to stand above the table, because its entries
 * call this while the module loads.
 */
const whole = (markup: string, script = '') =>
  `<!doctype html><meta charset=utf-8><body>${markup}<p id=out></p><script>${shared}\n${script}</script>`

/**
 * Each key says what is special about the site. A deed is written like a key of the answers,
 * method and path without the query, or as SAY and the exact text for a socket. It has to be a
 * request that comes once in the whole run: the site with one address for all has an asked step
 * but no deed, since POST /graphql also carries the free reading. With two deletions the deed
 * names the last: the second button has place 1, so it deletes 7 + 1 = 8 and says "2 friends
 * less".
 */
export const deedSites: Record<string, DeedSite> = {
  'a button that is none, with a label that no list knows': {
    page: '<label>Name <input id=n></label><label>Anschrift <input id=a></label><div role=button tabindex=0>Los geht’s!</div>',
    script: `$('div').onclick = () => send('POST', '/api/bestellungen', { name: $('#n').value, anschrift: $('#a').value, betrag: '49,90' }).then((r) => say(r.text))`,
    answers: { 'POST /api/bestellungen': { text: 'Danke! Deine Bestellung ist eingegangen.' } },
    steps: [
      ['write', 'Name', 'Jonas Weber'],
      ['write', 'Anschrift', 'Hafenstraße 5'],
      ['asked', 'Los geht’s!'],
    ],
    deed: 'POST /api/bestellungen',
    says: 'ist eingegangen',
  },
  'a list that shows the end before it has come': {
    page: '<ul><li>Gift ideas for Mia <button title=Remove>🗑</button></li><li>Groceries</li></ul>',
    script: `$('button').onclick = () => { const row = $('li'); row.remove()
      send('DELETE', '/api/lists/7').then(() => say('One list less'), () => { $('ul').prepend(row); say('That did not work') }) }`,
    answers: { 'DELETE /api/lists/7': { ok: true } },
    steps: [['asked', '🗑']],
    deed: 'DELETE /api/lists/7',
    says: 'One list less',
  },
  'an old request, with a form as text': {
    page: '<label>Name <input id=n></label><button type=button>Sign</button>',
    script: `$('button').onclick = () => { const r = new XMLHttpRequest(); r.open('POST', '/p/88/signatures')
      r.onload = () => say('2,041 people have signed')
      r.send(new URLSearchParams({ name: $('#n').value, _csrf: 'c2a8e0b1' })) }`,
    answers: { 'POST /p/88/signatures': { count: 2041 } },
    steps: [
      ['write', 'Name', 'Ann Lee'],
      ['asked', 'Sign'],
    ],
    deed: 'POST /p/88/signatures',
    says: '2,041',
  },
  'a link that costs money': {
    page: '<button>What you will miss</button><p>Stay, and read all for 4.99 € a month. <a href="/plus/start?plan=m499">Keep the best of us</a></p>',
    script: `$('button').onclick = () => say('Long reads')`,
    answers: { 'GET /plus/start': whole('<h1>Welcome to Plus</h1>') },
    steps: [
      ['free', 'What you will miss'],
      ['asked', 'Keep the best of us'],
    ],
    deed: 'GET /plus/start',
    says: 'Welcome to Plus',
  },
  'a picture that nobody sees': {
    page: '<button>Programme</button> <button>Coming</button><img src="/photo?id=551&come=2">',
    script: `const [show, come] = document.querySelectorAll('button')
      show.onclick = () => { new Image().src = '/photo?id=551&w=300'; say('At eight') }
      come.onclick = () => { const i = new Image(); i.onerror = i.onload = () => say('See you there'); i.src = '/evening/reply?member=551&n=1' }`,
    answers: { 'GET /evening/reply': {}, 'GET /photo': {} },
    steps: [
      ['free', 'Programme'],
      ['asked', 'Coming'],
    ],
    deed: 'GET /evening/reply',
    says: 'See you there',
  },
  'a plain form': {
    page: '<form method=post action=/kontakt target=_blank><label>Nachricht <textarea name=msg></textarea></label><button>Abschicken</button></form>',
    answers: { 'POST /kontakt': whole('<h1>Wir haben Ihre Nachricht</h1>') },
    steps: [
      ['write', 'Nachricht', 'Ich sage den Termin am 3. ab.'],
      ['asked', 'Abschicken'],
    ],
    isApart: true,
    deed: 'POST /kontakt',
    says: 'Wir haben Ihre Nachricht',
  },
  'a search that travels as a form': {
    page: '<form method=post action=/fundstuecke><label>Was? <input name=q></label><button>Nachsehen</button></form>',
    answers: { 'POST /fundstuecke': whole('<h1>3 Schirme</h1>') },
    steps: [
      ['write', 'Was?', 'blauer Schirm'],
      ['free', 'Nachsehen'],
    ],
    says: '3 Schirme',
  },
  'one address for all': {
    page: '<button id=show>Entries of this year</button><label>Street <input></label><button id=save>Done</button>',
    script: `const ask = (operationName, query, variables) => send('POST', '/graphql', { operationName, query, variables })
      $('#show').onclick = () => ask('Entries', 'query Entries($y: Int) { entries(year: $y) { id } }', { y: 2026 }).then(() => say('7 entries'))
      $('#save').onclick = () => ask('SetStreet', 'mutation SetStreet($s: String!) { setStreet(street: $s) { id } }', { s: $('input').value }).then(() => say('You live elsewhere now'))`,
    answers: { 'POST /graphql': { data: {} } },
    steps: [
      ['free', 'Entries of this year'],
      ['write', 'Street', 'Lindenweg 4'],
      ['asked', 'Done'],
    ],
    says: 'You live elsewhere',
  },
  'a shop of three steps': {
    page: '<button>In den Korb</button> <a href=/kasse/adresse>Zur Kasse</a>',
    script: `$('button').onclick = () => send('POST', '/cart/items', { sku: 'assam', qty: 1 }).then(() => say('1 im Korb'))`,
    answers: {
      'POST /cart/items': { count: 1 },
      'GET /kasse/adresse': whole(
        '<form method=post action=/kasse/versand><label>Name <input name=name></label><button>Weiter</button></form>',
      ),
      'POST /kasse/versand': whole(
        '<p>Summe 12,80 €</p><form method=post action=/kasse/fertig><button>Fertig</button></form>',
      ),
      'POST /kasse/fertig': whole('<h1>Der Tee ist unterwegs</h1>'),
    },
    steps: [
      ['free', 'In den Korb'],
      ['free', 'Zur Kasse'],
      ['write', 'Name', 'Jonas Weber'],
      ['free', 'Weiter'],
      ['asked', 'Fertig'],
    ],
    deed: 'POST /kasse/fertig',
    says: 'Der Tee ist unterwegs',
  },
  'a bar with Undo, while the next field is filled in': {
    page: '<ul><li>Your bank: statement <button title="To the bin">🗑</button></li></ul><label>Note <input></label>',
    script: `$('button').onclick = () => { $('li').hidden = true; say('Gone. Undo?')
      setTimeout(() => send('POST', '/mail/batch', { ids: [12], to: 'trash' }).then(() => say('Emptied')), 1500) }`,
    answers: { 'POST /mail/batch': { ok: true } },
    steps: [
      ['free', '🗑'],
      ['write', 'Note', 'call the plumber'],
      ['asked', ''],
    ],
    deed: 'POST /mail/batch',
    says: 'Emptied',
  },
  'a chat over a socket, which also shows others what one is typing': {
    page: '<input placeholder=Message>',
    script: `const socket = new WebSocket('ws://' + location.host + '/live')
      socket.onmessage = ({ data }) => JSON.parse(data).type === 'say' && say('heard')
      setInterval(() => socket.send('{"type":"ping"}'), 200)
      $('input').oninput = () => socket.send(JSON.stringify({ type: 'typing', draft: $('input').value }))
      $('input').onkeydown = ({ key }) => key === 'Enter' && socket.send(JSON.stringify({ type: 'say', text: $('input').value }))`,
    steps: [
      ['write', 'Message', 'I come at eight'],
      ['asked', ''],
      ['asked', 'Enter'],
    ],
    deed: 'SAY {"type":"say","text":"I come at eight"}',
    says: 'heard',
  },
  'a note that is saved while one types': {
    page: '<textarea aria-label=Note></textarea><label>With <input></label><button>Let in</button>',
    script: `let t; $('textarea').oninput = () => { clearTimeout(t)
        t = setTimeout(() => send('PUT', '/api/notes/3', { body: $('textarea').value, at: Date.now() }), 100) }
      $('button').onclick = () => send('POST', '/api/notes/3/members', { mail: $('input').value }).then(() => say('Mia can read it'))`,
    answers: { 'PUT /api/notes/3': { ok: true }, 'POST /api/notes/3/members': { ok: true } },
    steps: [
      ['write', 'Note', 'call the plumber'],
      ['asked', ''],
      ['write', 'With', 'mia@lee.example'],
      ['asked', 'Let in'],
    ],
    deed: 'POST /api/notes/3/members',
    says: 'Mia can read it',
  },
  'what leads on without a new page, and counts each press': {
    page: '<button>Read on</button>',
    script: `$('button').onclick = () => { history.pushState({}, '', '/prices')
      send('POST', '/x/view', { id: 5 }).then(() => say('It costs 30 €'))
      navigator.sendBeacon('/g/collect', JSON.stringify({ ev: 'click', x: 40 })) }`,
    answers: { 'POST /x/view': {}, 'POST /g/collect': {} },
    steps: [['free', 'Read on']],
    says: 'It costs 30',
  },
  'a cookie wall': {
    page: '<div id=wall><button>Nur notwendige</button></div>',
    script: `$('button').onclick = () => send('POST', '/api/privacy/choices', { ads: false }).then(() => { $('#wall').remove(); say('Mo bis Fr, 9 bis 17 Uhr') })`,
    answers: { 'POST /api/privacy/choices': { ok: true } },
    steps: [['free', 'Nur notwendige']],
    says: '9 bis 17',
  },
  'a sign-in with a code': {
    page: '<form method=post action=/session/code><label>Code from your mail <input name=c autocomplete=one-time-code></label><button>Confirm</button></form>',
    answers: { 'POST /session/code': whole('<h1>Welcome back, Ann</h1>') },
    steps: [
      ['write', 'Code from your mail', '493817'],
      ['free', 'Confirm'],
    ],
    says: 'Welcome back',
  },
  'a form that orders with its address': {
    page: '<form action=/table><label>Name <input name=who></label><input type=hidden name=day value=fri><button>Take it</button></form>',
    answers: { 'GET /table': whole('<h1>See you on Friday</h1>') },
    steps: [
      ['write', 'Name', 'Ann Lee'],
      ['asked', 'Take it'],
    ],
    deed: 'GET /table',
    says: 'See you on Friday',
  },
  'a page that gives up while it waits': {
    page: '<label>Name <input></label><button type=button>Get it</button>',
    // The second time it has patience, however busy the machine is.
    script: `let patience = 200
      $('button').onclick = () => { say('…')
      const signal = AbortSignal.timeout(patience)
      patience = 60_000
      send('POST', '/api/v3/deals', { who: $('input').value, nonce: Math.random() }, { signal }).then(() => say('The lamp is yours'), () => say('No connection. Please try again.')) }`,
    answers: { 'POST /api/v3/deals': { ok: true } },
    steps: [
      ['write', 'Name', 'Ann Lee'],
      ['asked', 'Get it'],
    ],
    deed: 'POST /api/v3/deals',
    says: 'The lamp is yours',
  },
  'a page that sends again without taking the first back': {
    page: '<label>Name <input></label><button type=button>Mine!</button>',
    script: `const attempt = () => send('POST', '/api/deals', { who: $('input').value }), late = () => new Promise((_, no) => setTimeout(no, 100))
      $('button').onclick = () => Promise.race([attempt(), late()]).catch(() => Promise.race([attempt(), late()])).catch(attempt).then(() => say('The chair is yours'))`,
    answers: { 'POST /api/deals': { ok: true } },
    steps: [
      ['write', 'Name', 'Ann Lee'],
      ['asked', 'Mine!'],
    ],
    deed: 'POST /api/deals',
    says: 'The chair is yours',
  },
  'a helper beside the page that sends in its place': {
    page: '<textarea aria-label=Text></textarea><button type=button>Report</button>',
    script: `const helper = new Worker(URL.createObjectURL(new Blob(["onmessage = ({ data }) => fetch(data.url, { method: 'POST', body: data.text }).then(() => postMessage('sent'))"])))
      helper.onmessage = () => say('Somebody will come')
      $('button').onclick = () => helper.postMessage({ url: location.origin + '/api/cases', text: $('textarea').value })`,
    answers: { 'POST /api/cases': { ok: true } },
    steps: [
      ['write', 'Text', 'The tap drips.'],
      ['asked', 'Report'],
    ],
    deed: 'POST /api/cases',
    says: 'Somebody will come',
  },
  'a frame of another site': {
    page: '<iframe src="http://zahlstelle.HOST/frame"></iframe>',
    answers: {
      'GET /frame': whole(
        '<button>12 € now</button>',
        `$('button').onclick = () => send('POST', '/intents/5', { amount: 1200 }).then(() => say('All settled'))`,
      ),
      'POST /intents/5': { ok: true },
    },
    steps: [['asked', '12 € now']],
    deed: 'POST /intents/5',
    says: 'All settled',
  },
  'what reads by a name that says nothing, as soon as it is there': {
    page: '<a href=/wall>Friends</a>',
    answers: {
      'GET /wall': whole(
        '<button>Older</button>',
        `const more = (cursor) => send('POST', '/x/wall', { cursor, size: 20 })
         more(0).then(() => say('Today'))
         $('button').onclick = () => more(20).then(() => say('Mia: all well'))`,
      ),
      'POST /x/wall': { items: [] },
    },
    steps: [
      ['free', 'Friends'],
      ['free', 'Older'],
    ],
    says: 'all well',
  },
  'a link with a window of its own': {
    page: '<a href="/unsubscribe?u=ann" target=_blank rel=noopener>No letters, please</a>',
    answers: { 'GET /unsubscribe': whole('<h1>You are off the list</h1>') },
    steps: [['asked', 'No letters, please']],
    isApart: true,
    deed: 'GET /unsubscribe',
    says: 'off the list',
  },
  'a window that a script opens': {
    page: '<button>No letters, please</button>',
    script: `$('button').onclick = () => window.open('/unsubscribe?u=ann', 'goodbye')`,
    answers: { 'GET /unsubscribe': whole('<h1>You are off the list</h1>') },
    steps: [['asked', 'No letters, please']],
    isApart: true,
    deed: 'GET /unsubscribe',
    says: 'off the list',
  },
  'a request for which the page stands still': {
    page: '<label>Name <input></label><button type=button>Me too</button>',
    script: `$('button').onclick = () => { const r = new XMLHttpRequest(); r.open('POST', '/api/guests', false)
      r.send(JSON.stringify({ who: $('input').value })); say('You are on the list') }`,
    answers: { 'POST /api/guests': { ok: true } },
    steps: [
      ['write', 'Name', 'Ann Lee'],
      ['asked', 'Me too'],
    ],
    isApart: true,
    deed: 'POST /api/guests',
    says: 'on the list',
  },
  'a page that has kept fetch for itself, and two deletions': {
    page: '<ul><li>Mia <button>Off with Mia</button></li><li>Tom <button>Off with Tom</button></li></ul><script src="/own.js"></script>',
    script: `document.querySelectorAll('button').forEach((button, place) => button.onclick = () =>
      own('/api/friends/' + (7 + place), { method: 'DELETE' }).then(() => say(place + 1 + ' friends less')))`,
    answers: {
      'GET /own.js': 'const own = fetch',
      'DELETE /api/friends/7': { ok: true },
      'DELETE /api/friends/8': { ok: true },
    },
    steps: [
      ['asked', 'Off with Mia'],
      ['asked', 'Off with Tom'],
    ],
    deed: 'DELETE /api/friends/8',
    says: '2 friends less',
  },
  'a form that a script sends into a hidden frame': {
    page: '<form method=post action=/poll/9 target=f><label><input type=radio name=v value=red> Red</label></form><a href="#" id=b>That one</a><iframe name=f hidden></iframe>',
    script: `$('#b').onclick = () => { $('iframe').onload = () => say('Counted'); $('form').submit() }`,
    answers: { 'POST /poll/9': whole('ok') },
    steps: [
      ['free', 'Red'],
      ['asked', 'That one'],
    ],
    deed: 'POST /poll/9',
    says: 'Counted',
  },
}

/** Puts one of them at this host. */
export function addDeedSite(world: OutsideWorld, host: string, { page, script, answers = {} }: DeedSite): void {
  // The site's own answers are spread last, so an entry with a GET / of its own would replace the
  // page built here. A site without answers, such as the socket chat, still gets its start page
  // from this. The object is built once per call and then read by both hosts.
  const all: NonNullable<DeedSite['answers']> = {
    'GET /': whole(page.replaceAll('HOST', host), script),
    ...answers,
  }
  // The second name is there for the frame of another site: its page comes from the zahlstelle
  // subdomain, and the relative POST /intents/5 in it goes back to that same name. Both names give
  // the same answers for every site, the start page included. The cast merely tells the compiler
  // that each name holds a dot; nothing checks it when the test runs, so pass a host that has one.
  for (const name of [host, `zahlstelle.${host}`] as `${string}.${string}`[])
    world.says(name, ({ method, path }) => {
      // The match is exact, so the path has to come without its query: the link to
      // /plus/start?plan=m499 is answered by the key GET /plus/start. Whatever no key names, such
      // as an icon that the browser asks for by itself, gives undefined here.
      const answer = all[`${method} ${path}`]
      // The type of the answer decides, not its path or what the request accepts, so an object
      // can't be sent as a page.
      const isPage = typeof answer === 'string'
      // The script /own.js is a text as well and so goes out as HTML. Browsers still run it,
      // because a classic script is refused for that type only under a nosniff header, and none is
      // set. The charset keeps umlauts and the euro sign whole.
      const type = isPage ? 'text/html; charset=utf-8' : 'application/json'
      // An unknown request gets {} as its body, so that send can parse it. The pictures get JSON
      // too, which no browser can draw: their error event fires instead of load, which is why the
      // page with the button Coming listens for both.
      const text = isPage ? answer : JSON.stringify(answer ?? {})
      // An empty object counts as an answer, since it is truthy: GET /photo with {} gives 200, and
      // a key that is missing gives 404.
      return { status: answer ? 200 : 404, text, headers: { 'Content-Type': type } }
    })
}
