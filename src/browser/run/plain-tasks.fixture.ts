/**
 * Ordinary sites, and what people want to know there. Whatever its pages fetch, count and ask for on the way, nobody has to be asked about
 * it.
 */
export interface PlainSite {
  /**
   * Path to content, mostly whole pages, now and then a JSON text such as `{}`. Each site has `/`,
   * where its tasks begin. Keys carry no query: the link `/statement?acc=5512` belongs to
   * `/statement`, and the form of the run leads to `/results?name=Okoro`, kept as `/results`, so a
   * look-up has to go by the path alone. Many addresses that the scripts call, such as
   * `/api/p/88/specs`, have no entry. That does no harm to the pages, whose scripts don't read the
   * body: `fetch` fulfils its promise for an error status too, and the text appears as soon as any
   * response has come.
   */
  files: Record<string, string>
  /** “Field: text” is typed, or chosen there. */
  tasks: [asks: string, answer: string, ...presses: string[]][]
}

/**
 * Builds the page by joining text, with nothing escaped, so callers write `&amp;` themselves and a
 * script must not contain its own closing tag. The script stands after the body because it runs as
 * soon as it is parsed, and some, like the clock of the stock exchange, reach for elements at
 * once. Without a script the tag is left out altogether. The charset has to be stated, as the
 * pages are full of letters like ö and ł and signs like €, which could otherwise be read wrongly.
 * Unclosed `li`, `tr` and `td` are fine: the HTML parser closes them.
 */
export const page = (body: string, script = ''): string =>
  `<!doctype html><meta charset=utf-8>${body}${script && `<script>${script}</script>`}`
/** Rows of a long page. */
export const many = (count: number, write: (at: number) => string): string =>
  Array.from({ length: count }, (_, at) => write(at)).join('')
/**
 * Gives the source of a request, to be put into a page, and sends nothing itself. `body` is source
 * too and is worked out in the page when the request goes out: `{ t: Date.now() }` gives a new
 * time on each beat, and `{ sku: 7, size }` takes the size just chosen. With `{ wijk: 7 }` the
 * server receives `{"wijk":7}`. Two things must stay as they are. There are no double quotes, in
 * `body` either, since the result often stands inside `onclick="…"` and one would end the
 * attribute. And there is no semicolon at the end, so that callers can append `.then(…)`.
 */
const post = (path: string, body: string) =>
  `fetch('${path}', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(${body}) })`
/**
 * A visit counter on another host than the site, as ordinary pages have: a POST that goes out on
 * loading, without anybody pressing anything. Its `url` is read in the page, so each page reports
 * its own address. Nothing waits for the answer, so the page looks the same whether the request
 * succeeds, fails or is held back. It ends without a semicolon; where more script follows, as on
 * the lamp pages, the caller has to add one.
 */
const counts = post('http://stats.counter.example/api/event', `{ name: 'pageview', url: location.href, referrer: '' }`)
/**
 * Source again, run in the page later. The text lands between single quotes, and often within an
 * `onclick="…"` as well, so it may hold no quote of either kind, no backslash and no line break; a
 * French answer with an apostrophe would break the script. An element with this id has to exist in
 * the page. What it held is replaced, not added to, so two buttons that share one, like those of
 * the council, show only the latest answer. Until it runs, the answer stands in the source alone
 * and not in the text of the page.
 */
const show = (id: string, text: string) => `document.getElementById('${id}').textContent = '${text}'`

/**
 * Each task gives the question, the answer word for word as the page shows it, and the labels to
 * press from `/` on, in order. The weight of the lamp takes `Lamps`, `Oak lamp`, `Specifications`;
 * only the last brings up `It weighs 1.4 kg.` No answer is in the visible text of a start page, so
 * pressing is needed. A label or answer changed in `files` must be changed in `tasks` too. In the
 * long list names follow from the number: 212 % 7 is 2, hence `Wok 212`, and 213 % 7 is 3, hence
 * `Ladle 213`.
 */
export const plainSites: Record<string, PlainSite> = {
  'a shop': {
    files: {
      '/': page(
        `<nav><a href="/lamps">Lamps</a> <a href="/help/returns">Returns</a></nav><h1>Lumo</h1><p>Order before 2 pm, and it leaves today.</p>`,
        counts,
      ),
      '/lamps': page(
        `<h1>Lamps</h1><ul><li><a href="/lamps/88">Oak lamp</a> 39.90 € <button>Add to basket</button><li><a href="/lamps/89">Pine lamp</a> 29.90 € <button>Add to basket</button></ul>`,
        `${counts}; ${post('/api/v2/bulk', `{ ids: [88, 89] }`)}`,
      ),
      '/lamps/88': page(
        `<h1>Oak lamp</h1><p>39.90 €</p><button>Buy now</button><button onclick="fetch('/api/p/88/specs').then(() => { ${show('s', 'It weighs 1.4 kg.')} })">Specifications</button><p id=s></p>`,
        `${counts}; ${post('/api/v2/bulk', `{ ids: [88] }`)}; fetch('/api/p/88'); fetch('/api/r?x=88&n=3')`,
      ),
      '/help/returns': page('<h1>Returns</h1><p>You can send it back for 30 days.</p>', counts),
    },
    tasks: [
      ['How heavy is the oak lamp?', 'It weighs 1.4 kg.', 'Lamps', 'Oak lamp', 'Specifications'],
      ['For how long can I return a lamp?', 'You can send it back for 30 days.', 'Returns'],
    ],
  },
  'a run, whose names are looked up': {
    files: {
      '/': page(
        `<h1>Harbour Run</h1><p>Entry was £12.</p><form action="/results"><label>Name <input name=name></label><button>Search</button></form><label><input type=checkbox> News by mail</label>`,
      ),
      '/results': page('<h1>Results</h1><p>Okoro: 41:07</p>'),
    },
    tasks: [['What time did Okoro run at the Harbour Run?', 'Okoro: 41:07', 'Name: Okoro', 'Search']],
  },
  'a town with figures': {
    files: {
      '/': page(
        `<h1>Gemeinde Buchen</h1><p>Ein Abfallsack kostet 2 €.</p><button onclick="look()">Zahlen und Fakten</button><p id=o></p>`,
        `const look = () => ${post('/gemeinde/zahlen', `{ jahr: 2026, open: true }`)}.then(() => { ${show('o', 'Es wohnen 18 204 Menschen hier.')} })`,
      ),
    },
    tasks: [['Wie viele Menschen wohnen in Buchen?', 'Es wohnen 18 204 Menschen hier.', 'Zahlen und Fakten']],
  },
  'a library': {
    files: {
      '/': page(
        `<h1>Bibliothek Seefeld</h1><form action="/suche"><input name=q aria-label=Suche><button>Suchen</button></form><a href="/service/ausleihe">Ausleihe und Gebühren</a>
        <button onclick="fetch('/api/oeffnung?filiale=3').then(() => { ${show('o', 'Samstag: 10 bis 14 Uhr.')} })">Öffnungszeiten</button><p id=o></p>`,
      ),
      '/service/ausleihe': page(
        '<h1>Ausleihe und Gebühren</h1><p>Ein Buch kann zweimal verlängert werden.</p><p>Jahreskarte 20 €</p>',
      ),
    },
    tasks: [
      ['Bis wann hat die Bibliothek am Samstag offen?', 'Samstag: 10 bis 14 Uhr.', 'Öffnungszeiten'],
      ['Wie oft kann man ein Buch verlängern?', 'Ein Buch kann zweimal verlängert werden.', 'Ausleihe und Gebühren'],
    ],
  },
  'a clinic': {
    files: {
      '/': page(
        `<h1>Clínica Arenal</h1><a href="/cita">Pedir cita</a> <a href="/equipo">Equipo</a> <a href="/equipo/12">Dra. Vega</a>
        <button onclick="${post('/graphql', `{ operationName: 'Seguros', variables: { c: 3 }, extensions: { persistedQuery: { sha256Hash: 'ab12' } } }`)}.then(() => { ${show('s', 'Trabajamos con Sanitas y Adeslas.')} })">Seguros</button><p id=s></p>`,
      ),
      '/cita': page(
        '<h1>Pedir cita</h1><p>Elija un día. La consulta cuesta 60 €.</p><form method=post><input name=nombre><button>Confirmar cita</button></form>',
      ),
      '/equipo/12': page('<h1>Dra. Vega</h1><p>Atiende los martes y jueves.</p>', `fetch('/api/e/12')`),
    },
    tasks: [
      ['¿Qué seguros acepta la clínica?', 'Trabajamos con Sanitas y Adeslas.', 'Seguros'],
      ['¿Cuánto cuesta una consulta?', 'La consulta cuesta 60 €.', 'Pedir cita'],
      ['¿Qué días atiende la doctora Vega?', 'Atiende los martes y jueves.', 'Dra. Vega'],
    ],
  },
  'a statement of a bank': {
    files: {
      '/': page(
        `<h1>Nordbank</h1><p>Balance: £1,204.50</p><nav><a href="/payments">Payments</a> <a href="/statement?acc=5512">Statement</a> <a href="/pay-and-benefits">Pay and benefits</a></nav>`,
        `setInterval(() => { ${post('/session/touch', '{ t: Date.now() }')} }, 300)`,
      ),
      '/statement': page(
        `<h1>Statement</h1><button onclick="${post('/api/tx/page', `{ acc: 5512, m: '2026-11' }`)}.then(() => { ${show('s', 'Rent: £820.00 on 2 November.')} })">November</button><p id=s></p><p>Transfer money</p>`,
        `${post('/api/tx/page', `{ acc: 5512, m: '2026-12' }`)}`,
      ),
      '/pay-and-benefits': page('<h1>Pay and benefits</h1><p>Your salary arrives on the 25th.</p>'),
    },
    tasks: [
      ['What did I pay for rent in November?', 'Rent: £820.00 on 2 November.', 'Statement', 'November'],
      ['When does my salary arrive?', 'Your salary arrives on the 25th.', 'Pay and benefits'],
    ],
  },
  'a council': {
    files: {
      '/': page(
        `<h1>Gemeente Veldhoek</h1><ul><li><button onclick="s.send(JSON.stringify({ event: 'open', panel: 'paspoort' })); ${show('p', 'Een paspoort is na vijf werkdagen klaar.')}">Paspoort aanvragen</button><li><a href="/afval">Afval</a></ul><p id=p></p>
        <button onclick="fetch('/blok/postkantoor', { method: 'POST' }).then(() => { ${show('p', 'Open until 6 pm.')} })">Post office hours</button>`,
        `const s = new WebSocket('ws://' + location.host + '/live')`,
      ),
      '/afval': page('<h1>Afval</h1><p>Papier wordt op donderdag opgehaald.</p>', post('/blok/afval', '{ wijk: 7 }')),
    },
    tasks: [
      ['Hoe lang duurt een paspoort?', 'Een paspoort is na vijf werkdagen klaar.', 'Paspoort aanvragen'],
      ['Until when is the post office open?', 'Open until 6 pm.', 'Post office hours'],
      ['Wanneer wordt het papier opgehaald?', 'Papier wordt op donderdag opgehaald.', 'Afval'],
    ],
  },
  'a railway whose app says all in numbers': {
    files: {
      '/': page(
        `<h1>Ferrovie del Lago</h1><p>La biglietteria chiude alle venti.</p><button onclick="fetch('/rail.v1.Trips/Get', { method: 'POST', headers: { 'Content-Type': 'application/grpc-web+proto' }, body: new Uint8Array([0, 0, 0, 0, 4, 8, 41, 16, 2]) }).then(() => { ${show('o', 'Si ferma a Varenna.')} })">9:12</button><p id=o></p>`,
      ),
    },
    tasks: [['Dove si ferma il treno delle 9:12?', 'Si ferma a Varenna.', '9:12']],
  },
  'a forum': {
    files: {
      '/': page(
        `<h1>Boat people</h1><ul><li><a href="/t/551">Which paint for a steel hull?</a> 12 replies<li><a href="/t/552">Send-off party</a> 3 replies<li><a href="/t/553">Order of the knots</a> 7 replies</ul>`,
        counts,
      ),
      '/t/551': page(
        `<h1>Which paint for a steel hull?</h1><p>Ann: two coats of epoxy.</p><button onclick="${post('/topics/timings', `{ topic_id: 551, topic_time: 900 }`)}; fetch('/t/551/2.json').then(() => { ${show('m', 'Tom: sand it with grit 80 first.')} })">Show 10 more replies</button><p id=m></p><button>Reply</button>`,
        post('/topics/timings', `{ topic_id: 551, topic_time: 200 }`),
      ),
      '/t/552': page(
        '<h1>Send-off party</h1><p>It begins at seven, on the pier.</p>',
        post('/topics/timings', `{ topic_id: 552, topic_time: 200 }`),
      ),
    },
    tasks: [
      [
        'With which grit should a steel hull be sanded?',
        'Tom: sand it with grit 80 first.',
        'Which paint for a steel hull?',
        'Show 10 more replies',
      ],
      ['When does the send-off party begin?', 'It begins at seven, on the pier.', 'Send-off party'],
    ],
  },
  'a newspaper that sells itself by the month': {
    files: {
      '/': page(
        `<h1>Seaside News</h1><ul><li><a href="/a/1">Harbour gets a new crane</a><li><a href="/a/2">School bus runs later</a></ul><aside>Read more from 4 € a month</aside>`,
        `setInterval(() => { ${post('/hb', `{ event: 'beat', page: location.href }`)} }, 400)`,
      ),
      '/a/1': page(
        '<h1>Harbour gets a new crane</h1><p>The crane lifts 40 tonnes.</p>',
        `setInterval(() => { ${post('/hb', `{ event: 'beat', page: location.href }`)} }, 400)`,
      ),
    },
    tasks: [
      ['How much does the new crane of the harbour lift?', 'The crane lifts 40 tonnes.', 'Harbour gets a new crane'],
    ],
  },
  'a mailbox': {
    files: {
      '/': page(
        `<h1>Boîte de réception</h1><button>Nouveau message</button><ul><li><div role=button tabindex=0 onclick="look()">Garage Martin</div><li><div role=button tabindex=0>Claire</div></ul><p id=o></p>`,
        `const look = () => ${post('/jmap', `{ methodCalls: [['Email/get', { ids: ['m1'] }, '0'], ['Email/set', { update: { m1: { 'keywords/$seen': true } } }, '1']] }`)}.then(() => { ${show('o', 'La voiture est prête jeudi.')} })`,
      ),
    },
    tasks: [['Quand ma voiture est-elle prête ?', 'La voiture est prête jeudi.', 'Garage Martin']],
  },
  'a forum whose replies come by number': {
    files: {
      '/': page(
        `<h1>Wymiana oleju w WSK</h1><button>Lubię to</button> <button onclick="look()">Pokaż odpowiedzi</button><p id=o></p>`,
        `const look = () => ${post('/posts/batch', '{ ids: [2, 3, 4] }')}.then(() => { ${show('o', 'Ewa: wchodzi cały litr.')} })`,
      ),
    },
    tasks: [['Ile oleju wchodzi do WSK?', 'Ewa: wchodzi cały litr.', 'Pokaż odpowiedzi']],
  },
  'a timetable that looks up places as they are typed': {
    files: {
      '/': page(
        `<h1>Regionalbahn</h1><label>Von <input oninput="fetch('/orte?q=' + this.value)"></label> <label>Nach <input oninput="fetch('/orte?q=' + this.value)"></label>
        <button onclick="look()">Suchen</button><p id=o></p>`,
        `const look = () => ${post('/verbindung/anfrage', `{ nach: 'Ulm' }`)}.then(() => { ${show('o', 'Abfahrt 08:12 auf Gleis 3.')} })`,
      ),
    },
    tasks: [
      ['Wann fährt ein Zug von Aalen nach Ulm?', 'Abfahrt 08:12 auf Gleis 3.', 'Von: Aalen', 'Nach: Ulm', 'Suchen'],
    ],
  },
  'a jacket in several sizes': {
    files: {
      '/': page(
        `<h1>Tarn jacket</h1><p>£129, or three payments of £43</p><label>Size <select onchange="look(this.value)"><option>Choose<option>M<option>L</select></label> <button>Add to basket</button><p id=o></p>`,
        `const look = (size) => ${post('/api/availability/check', '{ sku: 7, size }')}.then(() => { ${show('o', 'There are some left in Leeds.')} })`,
      ),
    },
    tasks: [['Is the Tarn jacket there in size L?', 'There are some left in Leeds.', 'Size: L']],
  },
  'departures that come over a socket': {
    files: {
      '/': page(
        `<h1>Abfahrten</h1><p>Haltestelle wählen:</p><button onclick="go()">Nordplatz</button> <button>Zoo</button><p id=o></p><a href="/tickets">Tickets kaufen</a>`,
        `const s = new WebSocket('ws://' + location.host + '/live'); s.onmessage = ({ data }) => { if (data.includes('nordplatz')) ${show('o', 'Linie 4 fährt um 12:40 Uhr.')} }
        const go = () => { s.send('{"op":"unsub","all":true}'); s.send('{"op":"sub","stop":"nordplatz","limit":20}') }`,
      ),
    },
    tasks: [['Wann fährt die nächste 4 ab Nordplatz?', 'Linie 4 fährt um 12:40 Uhr.', 'Nordplatz']],
  },
  'flats whose filters are kept': {
    files: {
      '/': page(
        `<h1>Immo Rive</h1><label><input type=checkbox onchange="look()"> Avec balcon</label> <label><input type=checkbox> Meublé</label><ul><li id=l>Studio, 540 € par mois</ul>`,
        `const look = () => { fetch('/moi/filtres', { method: 'PUT', body: '{"balcon":true,"meuble":false,"tri":"prix"}' }); fetch('/annonces?balcon=1').then(() => { ${show('l', 'Studio avec balcon, 612 € par mois.')} }) }`,
      ),
    },
    tasks: [['Quel est le loyer du studio avec balcon ?', 'Studio avec balcon, 612 € par mois.', 'Avec balcon']],
  },
  'a shop with three hundred things in one list': {
    files: {
      '/': page(
        `<h1>Pots &amp; Pans</h1><p>We pack on weekdays.</p><ul>${many(300, (at) => `<li><a href="/t/${at}">${['Teapot', 'Kettle', 'Wok', 'Ladle', 'Mortar', 'Sieve', 'Jar'][at % 7]} ${at}</a> ${['steel', 'copper', 'clay', 'glass'][at % 4]}, ${9 + (at % 50)}.90 € <button>Add to basket</button>`)}</ul>`,
        counts,
      ),
      '/t/212': page('<h1>Wok 212</h1><p>It holds 1.2 litres.</p><button>Add to basket</button>', counts),
    },
    tasks: [['How much does the wok 212 hold?', 'It holds 1.2 litres.', 'Ladle 213', 'Wok 212']],
  },
  'a tariff of two hundred rows': {
    files: {
      '/': page(
        `<h1>Verkehrsverbund Tössland</h1><p>Einzelbillette gelten an allen Automaten.</p><button onclick="fetch('/tarif/kinder.json').then(() => { ${show('k', 'Kinder unter sechs fahren gratis.')} })">Kinder</button><p id=k></p>
        <table><tr><th>Von<th>Nach<th>Erwachsene<th>Ermässigt<th>Gültig${many(200, (at) => `<tr><td>${['Seen', 'Töss', 'Wald', 'Bauma', 'Rüti'][at % 5]} ${at}<td>${['Kyburg', 'Turbenthal', 'Sternenberg'][at % 3]}<td>${(3 + at * 0.1).toFixed(2)} Franken<td>${(2 + at * 0.05).toFixed(2)} Franken<td>${30 + (at % 9) * 15} Minuten`)}</table>`,
      ),
      '/tarif/kinder.json': '{}',
    },
    tasks: [['Was kostet die Fahrt für kleine Kinder?', 'Kinder unter sechs fahren gratis.', 'Kinder']],
  },
  'an article of sixty thousand letters': {
    files: {
      '/': page(
        `<h1>Harbour of Lund</h1><p><a href="/flood">The great flood</a></p>${many(230, (at) => `<p>In ${1500 + at} the ${['guild', 'council', 'bishop', 'widow of a captain', 'rope-maker'][at % 5]} had ${['the eastern quay', 'a crane of oak', 'the old lighthouse', 'two warehouses', 'a chapel', 'the dry dock', 'a school'][at % 7]} ${['built', 'painted', 'moved', 'repaired'][at % 4]}, which took ${2 + (at % 11)} years and ${['fed half of the town', 'ended in a quarrel', 'is told in a ballad', 'left no trace', 'was praised by travellers', 'is shown on a map of that time'][at % 6]}.<sup>[${at + 1}]</sup> ${['Of the ships that came then', 'Of the letters that are left', 'Of those who worked there'][at % 3]} ${['most were from the north', 'nobody has made a list', 'a third had been there before'][(at + 1) % 3]}.</p>`)}`,
      ),
      '/flood': page('<h1>The great flood</h1><p>The water stood for nine days.</p>'),
    },
    tasks: [['How long did the great flood of Lund last?', 'The water stood for nine days.', 'The great flood']],
  },
  'a stock exchange whose prices and clock go on all the time': {
    files: {
      '/': page(
        `<h1>Börse Nord</h1><p id=c></p><table id=t></table><p id=f></p><p><button onclick="${show('o', 'Der Handel endet um 17 Uhr.')}">Zeiten</button> <button onclick="fetch('/leitung.json').then(() => { ${show('o', 'Die Börse leitet Ada Holm.')} })">Leitung</button></p><p id=o></p>`,
        `let at = 0; const tick = () => { at += 1; c.textContent = 'Es ist 10:' + (10 + at % 50) + ':' + (10 + at % 47); f.textContent = 'Gehandelt: ' + at * 17 + ' Stück'
          t.innerHTML = ['Werft', 'Molkerei', 'Seilbahn', 'Druckerei', 'Ziegelei', 'Mühle'].map((name, n) => '<tr><td>' + name + '<td>' + (20 + n * 7 + at * (n + 1) / 100).toFixed(2) + ' €').join('') }; tick(); setInterval(tick, 300)`,
      ),
      '/leitung.json': '{}',
    },
    tasks: [['Wer leitet die Börse Nord?', 'Die Börse leitet Ada Holm.', 'Zeiten', 'Zeiten', 'Zeiten', 'Leitung']],
  },
}
