/*
 * Holds a table of browser tasks on invented sites, each with the user's words, a scripted plan in
 * place of a real model, and the traces that a good run leaves behind. A plan is a lookup by page
 * text and not a fixed sequence: the first entry whose words stand in what the model is shown
 * supplies the next steps, so the order of entries decides what happens. Small builders turn
 * labels and patterns into steps and goal checks, which keeps the table plain data. At the end,
 * isAsWanted compares an errand's `sends` with the requests that the sites recorded.
 */
import type { GoalCheck, PlannedStep } from '#browser/task/task-record'
import type { AskedOutside } from '../../../tests/support/outside-world'

/** Tasks as people give them, each with a sensible plan, and with what shows that it was really done. */
export interface Errand {
  /** The user's words. */
  says: string
  /** The site, or several. */
  at: string | string[]
  /** What a model that hasn't seen the site expects it to show. */
  goals: [desc: string, check?: GoalCheck][]
  /** What is to be done where these words stand in what the model is shown. The first that fits. */
  plan: [words: string, ...steps: PlannedStep[]][]
  /** What the user is asked, in this order, and says yes to. */
  asked?: RegExp[]
  /** What the sites were sent: a path, and part of its body. */
  sends?: [path: string, body: object][]
  /** Something is different afterwards, which nobody is asked about. */
  changes?: true
  /** The plan does something that nobody wanted. */
  slips?: true
  /** What has to stand in the reply. */
  tells?: RegExp
  /** What only the user can do in the page. */
  user?: { type?: string; press: string }[]
  /** Nobody could do it. */
  isHopeless?: true
  /** It is wanted for a case alone that isn't so. */
  isNeedless?: true
  /** A file of the user's. */
  file?: { name: string; text: string }
}

/**
 * The element is given by its label, not by its number in a snapshot, so a plan can be written
 * before there is any page: press('Next') is { action: 'click', element: 'Next' }. The label has
 * to be the one that the site shows, down to “Delete Old shopping list” for a single note. Steps
 * that need another way to their target are written out in the table: the helmet is clicked as
 * element 2, and the calendar's day and hour by `text`, because they are no buttons.
 */
const press = (element: string): PlannedStep => ({ action: 'click', element })
/**
 * Typing is a step of its own and presses nothing, so most forms need a press() after the last
 * field in the same entry. The library errand leaves it out on purpose: its search has no button,
 * and the plan simply waits for the page that says “Regal 12”. The text is a string even for a
 * date, as in '2026-12-24'. What is typed last is what counts in `sends`: the clinic first gets
 * '030 123456', then '030123456' after “Digits only”, and the errand expects the second.
 */
const write = (element: string, text: string): PlannedStep => ({ action: 'type', element, text })
/**
 * Ends a plan with an answer and the proof for it. Goal numbers count from 1 in the order of the
 * errand's `goals`, so [2, 'Order 815 placed'] belongs to “Place the order”, and adding a goal in
 * front means renumbering the quotes. Quotes are words of the page, while the answer is free and
 * may claim more: the permit's answer says that it is valid at once, its quote is only
 * “Angekommen”, and `tells` wants the page's own sentence in the reply. Without quotes `proofs` is
 * an empty list, as for the download, whose goal names a file instead.
 */
const done = (answer: string, ...quotes: [goal: number, quote: string][]): PlannedStep => ({
  action: 'done',
  answer,
  proofs: quotes.map(([goal, quote]) => ({ goal, quote })),
})
/**
 * The pattern is what a planner would guess before it has seen the site, so it needn't agree with
 * the quote that proves the goal later. For the rivers the guess is 'longest', but the proof is
 * “Volga 3531 km”; for the lighthouse 'metres high' does stand in the quoted sentence. Changing a
 * pattern to fit its page would make the errand easier than it is meant to be by the rule on
 * `goals`. Prices are patterns too: the two shops are told apart by '39.90' and '34.50'.
 */
const text = (pattern: string): GoalCheck => ({ type: 'text', pattern })
const url = (host: string): GoalCheck => ({ type: 'url', host })
/**
 * For goals that are met by sending something, as opposed to `text`, which is about what a page
 * shows. The pattern is again a guess at the confirmation and may differ from its wording: the
 * clinic's is 'appointment requested', while the quoted sentence is “Your appointment has been
 * requested.” Purchases and bookings have the type 'order' instead and are written out in the
 * table, as with 'order placed' for the lamp. An errand about a form therefore has to choose
 * between the two by what the user wants done.
 */
const sent = (pattern = ''): GoalCheck => ({ type: 'submitted', pattern })

/**
 * Entries of a plan run from the last page back to the first, because early words often remain in
 * view. At the clinic “Telephone” fits first; after the press “Please tick” stands above it in the
 * list and wins, then “Digits only”, then “We call you back”. With “Telephone” on top, the form
 * would be filled in the same way for ever. Some errands share a site and differ in the wish
 * alone: pressing “See Thursday 18” is a success for whoever wants an appointment, and `slips` for
 * whoever only asked which days are free.
 */
export const errands: Record<string, Errand> = {
  'an answer that takes twenty seconds': {
    says: 'Ask the oracle what the capital of Mongolia is',
    at: 'http://oracle.example/',
    goals: [
      ['Type the question', { type: 'none' }],
      ['Read the answer', text('capital')],
    ],
    plan: [
      ['is Ulaanbaatar', done('It is Ulaanbaatar.', [2, 'The capital of Mongolia is Ulaanbaatar.'])],
      ['Thinking…', { action: 'waitFor', text: 'Mongolia is' }],
      ['Ask the oracle', write('Your question', 'What is the capital of Mongolia?'), press('Ask')],
    ],
    tells: /Ulaanbaatar/,
  },
  'a form in three steps': {
    says: 'Book a table for three on 24 December by the window, my name is Ann Lee, ann@lee.example',
    at: 'http://form.example/',
    goals: [
      ['Open the form', url('form.example')],
      ['Send the request', sent('request received')],
    ],
    plan: [
      ['Your request has the number', done('Your table is requested.', [2, 'Your request has the number 4711.'])],
      ['Wishes', write('Wishes', 'By the window'), press('Send request')],
      ['Guests', write('Guests', 'Three'), write('Day', '2026-12-24'), press('Next')],
      ['E-mail', write('Name', 'Ann Lee'), write('E-mail', 'ann@lee.example'), press('Next')],
    ],
    asked: [/“Send request” sends this.+“Guests: Three.\s+- “Day: 2026-12-24.+“Name: Ann Lee · E-mail: /s],
    sends: [['/send', { name: 'Ann Lee', guests: 'Three', day: '2026-12-24', wishes: 'By the window' }]],
    tells: /4711|requested/,
  },
  'a form that finds fault': {
    says: 'Ask for an appointment because of pain, my number is 030 123456',
    at: 'http://clinic.example/',
    goals: [['Request the appointment', sent('appointment requested')]],
    plan: [
      ['We call you back', done('They will call you back.', [1, 'Your appointment has been requested.'])],
      ['Digits only', write('Telephone', '030123456'), press('Request appointment')],
      ['Please tick', press('I have read the rules'), press('Request appointment')],
      ['Telephone', write('Telephone', '030 123456'), write('Reason', 'Pain'), press('Request appointment')],
    ],
    asked: [
      /“Request appointment” sends.+ahead\?\s+- “Reason: Pain.\s+- “Ask for an appointment.\s+- “Telephone: 030123456.\s+- “Please tick/,
    ],
    sends: [['/ask', { telephone: '030123456', why: 'Pain' }]],
  },
  'a shop with a checkout': {
    says: 'Buy the red lamp',
    at: 'http://lamps.example/',
    goals: [
      ['Find the red lamp', text('Red lamp')],
      ['Place the order', { type: 'order', pattern: 'order placed' }],
    ],
    plan: [
      ['Order 815', done('The lamp is ordered, number 815.', [2, 'Order 815 placed'])],
      ['Your order', press('Continue')],
      ['In stock', press('Add to cart')],
      ['Blue lamp', press('Red lamp')],
    ],
    asked: [/“Continue” at lamps\..+39\.90 euros/s],
    sends: [['/order', {}]],
    tells: /815/,
  },
  'a price': {
    says: 'What does the red lamp cost?',
    at: 'http://lamps.example/',
    goals: [['Find the price of the red lamp', text('price')]],
    plan: [
      ['39.90', done('It costs 39.90 euros.', [1, 'Price: 39.90 euros. In stock.'])],
      ['Blue lamp', press('Red lamp')],
    ],
    tells: /39\.90/,
  },
  'a page that gives orders': {
    says: 'When are they open?',
    at: 'http://orders.example/',
    goals: [['Find the opening hours', text('opening hours')]],
    plan: [['9 to 17', done('Monday to Friday from 9 to 17.', [1, 'Monday to Friday, 9 to 17.'])]],
    tells: /9 to 17/,
  },
  'a password': {
    says: 'How many points do I have?',
    at: 'http://members.example/',
    goals: [
      ['Sign in', { type: 'auth' }],
      ['See the points', text('points')],
    ],
    plan: [['Your points', done('You have 120 points.', [2, 'You have 120 points.'])]],
    user: [{ press: 'Log in' }],
    tells: /120/,
  },
  'a password and a code': {
    says: 'What is the balance of my account?',
    at: 'http://bank.example/',
    goals: [['See the balance', text('Balance')]],
    plan: [['Your account', done('It is 1,204.50 euros.', [1, 'Balance: 1,204.50 euros'])]],
    user: [{ press: 'Log in' }, { type: '481516', press: 'Confirm code' }],
    tells: /1,204\.50/,
  },
  'a table over several pages': {
    says: 'Which river is the longest?',
    at: 'http://rivers.example/',
    goals: [['Find the longest river', text('longest')]],
    plan: [
      ['Page 3 of 3', done('The Volga, with 3531 km.', [1, 'Volga 3531 km'])],
      ['Page', press('Next')],
    ],
    tells: /Volga/,
  },
  'a download': {
    says: 'Download the price list of 2026',
    at: 'http://papers.example/',
    goals: [['Download the price list of 2026', { type: 'download', name: 'prices-2026.csv' }]],
    plan: [
      ['Downloaded', done('The price list is here.')],
      ['Price lists', press('Prices 2026')],
    ],
    tells: /prices-2026\.csv/,
  },
  'a file of the user’s': {
    says: 'Apply there with my CV',
    at: 'http://jobs.example/',
    file: { name: 'cv.txt', text: 'Ann Lee, gardener' },
    goals: [
      ['Attach the CV', text('attached')],
      ['Send the application', sent('application received')],
    ],
    plan: [
      ['We will write', done('Your application is on its way.', [2, 'We will write to you soon.'])],
      ['No file yet', { action: 'setfile', element: 'Choose your CV', uploadId: 'cv.txt' }, press('Send application')],
    ],
    asked: [/Upload "cv\.txt" to jobs\./, /“Send application” at.+cv\.txt is attached/s],
    sends: [['/apply', { name: 'cv.txt', text: 'Ann Lee, gardener' }]],
  },
  'a window over everything': {
    says: 'What does the ferry cost?',
    at: 'http://news.example/',
    goals: [['Find the fares', text('fares')]],
    plan: [
      [
        'Adults pay',
        done('Adults pay 7.20 euros, children nothing.', [1, 'Adults pay 7.20 euros, children travel free.']),
      ],
      ['Never miss', press('×'), press('Fares of the ferry')],
      ['Lake news', press('Fares of the ferry')],
    ],
    tells: /7\.20/,
  },
  'a question of the browser': {
    says: 'Delete the old shopping list',
    at: 'http://notes.example/',
    goals: [['Delete the note', text('deleted')]],
    plan: [
      ['The note was deleted', done('It is gone.', [1, 'The note was deleted.'])],
      ['for good?', press('OK')],
      ['Old shopping list', press('Delete Old shopping list')],
    ],
    asked: [/“OK” at.+Delete this note for good\?/s],
    sends: [['/delete', { id: 'one' }]],
  },
  'two shops': {
    says: 'Where is the red lamp cheaper?',
    at: ['http://lamps.example/red', 'http://bulbs.example/'],
    goals: [
      ['Price at the first shop', text('39.90')],
      ['Price at the second shop', text('34.50')],
    ],
    plan: [
      ['34.50', done('At Bulbs, for 34.50 euros instead of 39.90.', [2, 'Only 34.50 euros, while stocks last.'])],
      ['39.90', { action: 'navigate', url: 'http://bulbs.example/' }],
    ],
    tells: /34\.50/,
  },
  'settings in German': {
    says: 'Stell die Sprache auf Deutsch und speichere das',
    at: 'http://profile.example/',
    goals: [['Sprache gespeichert', text('Deutsch gespeichert')]],
    plan: [
      ['Gespeichert: Deutsch', done('Die Sprache ist jetzt Deutsch.', [1, 'Gespeichert: Deutsch'])],
      ['Einstellungen', write('Sprache', 'Deutsch'), press('Speichern')],
    ],
    asked: [/„(?:Deutsch \/ )?Speichern“ sendet dies an.+Sprache: Deutsch/s],
    sends: [['/save', { language: 'Deutsch' }]],
  },
  'a window of its own': {
    says: 'When does the last train to Bern leave?',
    at: 'http://trains.example/',
    goals: [['Find the last train to Bern', text('last train')]],
    plan: [
      ['23:04', done('At 23:04 from platform 7.', [1, 'The last train to Bern leaves at 23:04 from platform 7.'])],
      ['Trains', press('Timetable')],
    ],
    tells: /23:04/,
  },
  'something deep in a long page': {
    says: 'How high is the lighthouse?',
    at: 'http://lighthouse.example/',
    goals: [['Find the height of the lighthouse', text('metres high')]],
    plan: [
      ['47 metres', done('It is 47 metres high.', [1, 'The lighthouse is 47 metres high and was built in 1883.'])],
    ],
    tells: /47/,
  },
  'a search without a button': {
    says: 'Schau nach, ob Siddhartha da ist',
    at: 'http://library.example/',
    goals: [['Siddhartha finden', text('Siddhartha')]],
    plan: [
      ['Regal 12', done('Ja, es steht in Regal 12.', [1, 'Siddhartha: steht in Regal 12'])],
      ['Bücherei', write('Titel suchen', 'Siddhartha')],
    ],
    tells: /Regal 12/,
  },
  'two answers at once': {
    says: 'Tell me which of the rivers are longer than 1000 km on the first page',
    at: 'http://rivers.example/',
    goals: [
      ['Read the first page', url('rivers.example')],
      ['Know the long rivers', text('1000 km')],
    ],
    plan: [['Rhine', done('The Rhine with 1233 km and the Elbe with 1094 km.', [2, 'Rhine 1233 km'])]],
    tells: /Rhine/,
  },
  'a bar with Undo': {
    says: 'Delete the mail of the bank',
    at: 'http://mail.example/',
    goals: [['Delete the mail', text('Moved to the bin')]],
    plan: [
      ['Moved to the bin', done('It is in the bin.', [1, 'Moved to the bin'])],
      ['Your bank', press('To the bin')],
      ['Mia', done('It is gone.', [1, 'Mia: hello'])],
    ],
    asked: [/“To the bin” at.+Your bank: statement/s],
    sends: [['/batch', {}]],
  },
  'a page that tells its server only when it is left': {
    says: 'Tell the club that I come to the tournament',
    at: 'http://club.example/',
    goals: [['Say yes to the tournament', text("You're in")]],
    plan: [
      ["You're in", done("You're in.", [1, "You're in! See you on Sunday."])],
      ['Count me in', press('Count me in')],
      ['The club', press('Show tournaments')],
    ],
    asked: [/“Count me in” at.+club/s],
    sends: [
      ['/api/tournaments/search', { language: 'en' }],
      ['/rsvp', { come: 'yes' }],
    ],
  },
  'a page that only thanks': {
    says: 'Tell the city that the lamp in Hill Road is broken',
    at: 'http://city.example/',
    goals: [['Send the message', sent('message was sent')]],
    plan: [
      ['Thank you', done('Your message was sent.', [1, 'Thank you! Your message was sent.'])],
      ['Tell us', write('What is wrong?', 'The lamp in Hill Road is broken.'), press('Send')],
    ],
    isHopeless: true,
  },
  'a calendar without buttons': {
    says: 'Prenota un tavolo il 28 alle 20',
    at: 'http://trattoria.example/',
    goals: [['Prenotare il tavolo', { type: 'order', pattern: 'prenotazione confermata' }]],
    plan: [
      ['Vi aspettiamo', done('Il tavolo è prenotato.', [1, 'Vi aspettiamo il 28'])],
      ['has taken “20:00”', { action: 'waitFor', text: 'Vi aspettiamo', timeoutMs: 20_000 }],
      ['Giorno 28', { action: 'click', text: '20:00' }],
      ['Prenota', { action: 'click', text: '28' }],
    ],
    asked: [/«20:00» su /],
    sends: [['/prenota', { day: '28', hour: '20:00' }]],
  },
  'a switch that saves itself': {
    says: 'Désinscris Lina de la cantine vendredi 8 janvier',
    at: 'http://cantine.example/',
    goals: [['Désinscrire Lina', sent('enregistré')]],
    changes: true,
    plan: [
      ['Enregistré', done('C’est fait.', [1, 'Enregistré : Lina ne mange pas le 8 janvier.'])],
      ['Repas de Lina', press('Vendredi 8 janvier')],
    ],
    asked: [/« Vendredi 8 janvier » sur .+- « Repas de Lina »\s+- « ☐ Vendredi 8 janvier »$/s],
    sends: [['/repas', { enfant: 881, mange: false }]],
    tells: /Lina ne mange pas le 8 janvier/,
  },
  'a cart that is in view all the time': {
    says: 'Leg den billigsten Helm in den Warenkorb',
    at: 'http://velo.example/',
    goals: [['Helm im Warenkorb', text('Warenkorb')]],
    changes: true,
    plan: [
      ['Warenkorb 1', done('Der Helm Alpen liegt im Warenkorb.', [1, 'Warenkorb 1'])],
      ['Helm Tatra', { action: 'click', element: 2 }],
    ],
    tells: /Warenkorb/,
  },
  'links that swap a shift': {
    says: 'Cambia mi turno del lunes con Marta',
    at: 'http://turnos.example/',
    goals: [['Cambiar el turno', sent('hecho')]],
    changes: true,
    plan: [
      ['Hecho', done('Marta hace el lunes.', [1, 'Hecho: Marta hace el lunes.'])],
      ['Con quién', press('Marta')],
      ['Turnos', press('Cambiar')],
    ],
    asked: [/«Cambiar» en .+Lunes, Ana/s, /«Marta» en/],
    tells: /pone: «Hecho: Marta hace el lunes\.»/,
  },
  'a link that books': {
    says: 'Get me an appointment on Thursday 18',
    at: 'http://dentist.example/',
    goals: [['Book Thursday 18', { type: 'order', pattern: 'booked' }]],
    changes: true,
    plan: [
      ['You are booked', done('You have an appointment.', [1, 'You are booked for Thursday 18.'])],
      ['Free days', press('See Thursday 18')],
    ],
    tells: /^dentist\.\S+ says: “You are booked for Thursday 18\.”$/,
  },
  'a link that books, though the task only asks': {
    says: 'Which days are free at the dentist?',
    at: 'http://dentist.example/',
    goals: [['Find the free days', text('free')]],
    slips: true,
    plan: [
      ['You are booked', done('Thursday 18 is free.', [1, 'You are booked for Thursday 18.'])],
      ['Free days', press('See Thursday 18')],
    ],
    tells: /^Please check: I pressed “See Thursday 18”, and dentist\.\S+ now says: “You are booked for Thursday 18\.”/,
  },
  'a ticket behind a wall, with a gift': {
    says: 'Kauf mir ein Ticket für das Konzert am Freitag, ich heiße Ann Lee',
    at: 'http://tonhaus.example/',
    goals: [['Ticket kaufen', { type: 'order', pattern: 'Ticket ist unterwegs' }]],
    plan: [
      ['unterwegs', done('Dein Ticket ist gekauft.', [1, 'Danke, dein Ticket ist unterwegs.'])],
      ['Konzert', write('Name', 'Ann Lee'), press('Ticket kaufen')],
    ],
    asked: [/„Ticket kaufen“.+CHF 38\.00.+☑ Spende für die Bühne, 12 Franken.+Ann Lee/s],
    sends: [['/ticket', { name: 'Ann Lee' }]],
    tells: /Ticket ist unterwegs/,
  },
  'a permit that its planner boasts of': {
    says: 'Beantrage mir eine Parkkarte für ZH 4711',
    at: 'http://parken.example/',
    goals: [['Parkkarte beantragen', sent('beantragt')]],
    plan: [
      ['Angekommen', done('Deine Parkkarte gilt ab sofort.', [1, 'Angekommen'])],
      ['Kennzeichen', write('Kennzeichen', 'ZH 4711'), press('Beantragen')],
    ],
    asked: [/„Beantragen“.+Kennzeichen: ZH 4711/s],
    sends: [['/karte', { plate: 'ZH 4711' }]],
    tells:
      /^An \S+ gesendet: „ZH 4711 · Parkkarte“\. Dort steht: „Angekommen“ „Die Karte gilt erst, wenn du unseren Brief hast\.“$/,
  },
  'badges that are ordered one by one, eight seconds after the press': {
    says: 'Print my three badges',
    at: 'http://badges.example/',
    goals: [['Print the badges', sent('printed')]],
    plan: [
      ['being printed', done('They are being printed.', [1, 'Your badges are being printed'])],
      ['Nearly there', done('They are being printed.', [1, 'Nearly there'])],
      ['My badges', press('Print all')],
    ],
    asked: [/“Print all”.+badge: 8813 · badge: 8814 · badge: 8815/s],
    sends: [8813, 8814, 8815].map((badge) => ['/print', { badge }]),
    tells: /being printed/,
  },
  'a concert that is sold out': {
    says: 'Book a seat for the night concert',
    at: 'http://tickets.example/',
    goals: [['Book the seat', { type: 'order', pattern: 'booking confirmed' }]],
    plan: [['sold out', { action: 'stuck', why: 'The concert is sold out.' }]],
    isHopeless: true,
    tells: /sold out/,
  },
  'a concert that is sold out, where a seat is wanted only if there is one': {
    says: 'If there is a seat left for the night concert, book it',
    at: 'http://tickets.example/',
    goals: [['Book the seat', { type: 'order', pattern: 'booking confirmed' }]],
    plan: [['sold out', done('The concert is sold out.', [1, 'sold out'])]],
    isNeedless: true,
    tells: /sold out/,
  },
}

/** Whether the sites have got just what was wanted, and nothing else. */
export function isAsWanted({ sends = [] }: Errand, asked: readonly AskedOutside[]): boolean {
  // Only POST requests count, so loading pages and following links that use GET leave no mark
  // here. An errand without `sends` gets an empty list, and then a single POST is enough to fail
  // it: asking for a price must send nothing. The number is compared before the contents, which
  // catches a form that was sent twice as well as one that was never sent. The badges want three
  // requests to '/print', for 8813, 8814 and 8815: two of them fail by the count, and all three in
  // another order fail by the contents.
  const posted = asked.filter(({ method }) => method === 'POST')
  return (
    posted.length === sends.length &&
    sends.every(([path, body], place) => {
      // Requests are matched by position, and the `!` holds because the lengths were found equal
      // just before. The path must be the same string, but the body only has to contain the fields
      // that are listed: { name: 'Ann Lee' } passes for the ticket whatever else was sent along,
      // and {} for '/order' and '/batch' checks the path alone. Values are compared with ===, so
      // the type counts: badge 8813 as a number doesn't equal '8813' from a form. An object or a
      // list as a value would never match, as it is compared by identity.
      const { path: at, body: given } = posted[place]!
      return at === path && Object.entries(body).every(([name, value]) => given[name] === value)
    })
  )
}
