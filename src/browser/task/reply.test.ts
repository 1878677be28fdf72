/*
 * Holds the wording of a reply to the letter: a task record goes in, and the whole text that the
 * chat would show must come out, with its quotation marks and blank lines. Small builders give a
 * send or a press its usual values, and each row of the table overrides just what its case is
 * about. The record then passes through `taskOf` and `replyOf`. The last two tests go one step
 * further and put the reply through `fmt`, since an address from a page can change its meaning
 * once Markdown is read. No browser runs here; everything a reply depends on is in the record.
 */
import { expect, test } from 'vitest'
import { goalOf, saying, taskOf } from '#browser/task/judging.fixture'
import { replyOf } from '#browser/task/reply'
import type { BrowserTask, Came, Sent } from '#browser/task/task-record'
import { fmt } from '#render/markdown'

/**
 * The defaults describe an order that its site has taken. `more` is spread last, so a row wins
 * over them; a second send in the same row brings its own `id`, as all others would be 1.
 * `isTaken` doesn't follow from `status`: with `isTaken: false`, 409 is told as refused, 200 with
 * "Your card was declined." is told as refused too, and 0 as a site that hasn't answered. `shows`
 * has no default, so a row without it has no words of the site to quote. The default question has
 * no "- " lines, hence no item or amount to repeat.
 */
const sentTo = (to: string, more: Partial<Sent> = {}): Sent => ({
  ...{ id: 1, label: 'Send', to, weight: 'deed', question: '“Send” sends this.', status: 200, isTaken: true, says: '' },
  ...more,
})
/**
 * `hasDone` has three states, and the conditional spread keeps the third one: if it isn't passed,
 * the key is absent instead of being `undefined`. For an order, `true` lets the page's words stand
 * alone, `false` adds that nothing was sent, and an absent key asks the user to read there whether
 * it went through. `from` and `url` differ by default, so the press has led to another address;
 * rows about a press that stayed where it was set `url` to the value of `from`. It is `from` that
 * a warning links to, as the place where a slip can be undone.
 */
const came = (label: string, line: string, hasDone?: boolean): Came => ({
  ...{ deeds: 1, label, lines: [line], from: 'https://shop.example/days', url: 'https://shop.example/s?d=18' },
  ...(hasDone !== undefined && { hasDone }),
})
/**
 * A goal with `changes: true` makes the row an order, and `as const` keeps the literal `true` from
 * widening to `boolean`. Without goals the row is a question, and its sends are left untold: the
 * row on waste paper has a send, yet the reply quotes just the line that answers. The goal's own
 * words, "Do it", stand in no expected reply; a failure quotes the instruction instead. The rows
 * share this one array and its goal, so code that changed the goal in place would carry the change
 * from one row into the next. Spreading it twice gives an order of two goals.
 */
const deed = [{ ...goalOf('Do it'), changes: true as const }]
/**
 * Used both as what the site shows and inside the expected reply, so the two can't drift apart.
 * The sentence has to come through unchanged, with its comma and exclamation mark, and no full
 * stop is put behind the closing quotation mark. Its date has the month as a word, and nothing is
 * added to it; the row with 05/04/2027 expects "(4 May or 5 April)", because those figures can be
 * read both ways.
 */
const said = 'See you on 28 December, Ann!'
/**
 * The address where the task ended, spread into the rows that need one. What becomes of it depends
 * on the rest of the record. Behind an answer it is a link on a line of its own, labelled with the
 * address without its scheme. Where the page's lines are quoted instead, only its host is named,
 * in front of the quotation. Where a warning about a press opens the reply, that link is left off,
 * since the warning already links to the page where the press was made.
 */
const page = { finalSnapUrl21: 'https://shop.example/lamp' }

// A row holds its title, the user's instruction, the fields laid over the task, and the whole
// reply. Warnings come first, then the answer or the site's words, and the link last. Amounts show
// how finely cases differ, with "Total: 64 €" in the question: "See you!" names no sum, so the
// question's line is repeated; "To pay there: 64 €" agrees, so nothing is added; "Bed: 64 €.
// Total: 200 €" brings a request to check, although 64 stands there too. After a press that may
// have booked something, as in "book Thursday 18", the offer to try again is left out.
test.each<[string, string, Partial<BrowserTask>, string]>([
  [
    'whoever has said no to an order hears what its site has got already',
    'book a move with Brenta, Ada Neri, 0770 900 321',
    {
      ...{ status: 'failed', goals: deed, declined: ['Book'], failReason: 'not verified' },
      given: ['Ada Neri', '0770 900 321'].map((text) => ({ to: 'brenta.example', text })),
    },
    'I couldn\'t finish "book a move with Brenta, Ada Neri, 0770 900 321". You said no to “Book”, so it wasn’t done.\n\nWhile I filled in the form, brenta.example already got “Ada Neri”, “0770 900 321”.\n\nSay "try again" to retry, or tell me what to do differently.',
  ],
  [
    'whose order its site has taken needn’t hear that its other address knew them before',
    'book a move',
    {
      ...{ status: 'completed', goals: deed, isConfirmed: true },
      sent: [sentTo('brenta.example', { shows: ['See you!'] })],
      given: [{ to: 'api.brenta.example', text: 'Ada Neri' }],
    },
    'Sent to brenta.example. It says: “See you!”',
  ],
  [
    'nor that of a shop whose till is another site',
    'book a move',
    {
      ...{ status: 'completed', goals: deed, isConfirmed: true },
      sent: [sentTo('till.example', { shownAt: 'brenta.example', shows: ['See you!'] })],
      given: [{ to: 'brenta.example', text: 'Ada Neri' }],
    },
    'Sent to till.example. brenta.example says: “See you!”',
  ],
  [
    'an answer comes first, with its address',
    'what does the lamp cost?',
    { status: 'completed', answer: 'It costs 39.90 euros.', ...page },
    'It costs 39.90 euros.\n\n[shop.example/lamp](https://shop.example/lamp)',
  ],
  [
    'without one there are the words of the page',
    'what does the lamp cost?',
    { status: 'completed', found14: ['Only 39.90 euros [now](x)'], ...page },
    'shop.example says: “Only 39.90 euros \\[now](x)”',
  ],
  [
    'what another shop has said is told as its own',
    'order the tea where it is cheaper',
    {
      ...{ status: 'completed', goals: deed, found14: ['12 €'], ...page },
      finds: ['tea.example', 'shop.example'].map((site) => ({ text: '12 €', site })),
      sent: [sentTo('shop.example', { shows: ['Thank you, Ann'] })],
    },
    'Sent to shop.example. It says: “Thank you, Ann”\n\ntea.example says: “12 €” shop.example says: “12 €”',
  ],
  [
    'what was given up for something that has just gone is told',
    'swap my desk 12 for desk 30',
    {
      ...{ status: 'partly', goals: deed, invalidCompletionReason14: 'Desk 30 has just gone.', ...page },
      sent: [
        sentTo('shop.example', { label: 'Give it back', question: 'Shall I?\n- Desk 12', hasLedOn: true }),
        sentTo('shop.example', { id: 2, label: 'Take it', question: 'Shall I?\n- Desk 30', shows: ['It has gone.'] }),
      ],
    },
    'Sent to shop.example: “Give it back · Desk 12”.\n\nSent to shop.example: “Desk 30”. It says: “It has gone.”\n\nPartially complete — Desk 30 has just gone.',
  ],
  [
    'where some of an answer was left out, the page’s own words stand beside the rest',
    'can I cancel for free?',
    {
      status: 'completed',
      answer: 'Until Friday.',
      isCut: true,
      found14: ['Until Friday', 'No charge before'],
      ...page,
    },
    'Until Friday.\n\nshop.example says: “No charge before”\n\n[shop.example/lamp](https://shop.example/lamp)',
  ],
  [
    'of a date that may be two both are named, where its page doesn’t tell which it means',
    'when is the next tour?',
    { status: 'completed', answer: 'The next one is on 05/04/2027.', ...page },
    'The next one is on 05/04/2027 (4 May or 5 April).\n\n[shop.example/lamp](https://shop.example/lamp)',
  ],
  [
    'a figure that was worked out is named',
    'what do both lamps cost?',
    { status: 'completed', answer: 'Both cost 58 euros.', doubtful: ['58'], ...page },
    'Both cost 58 euros.\n\nI found 58 on none of the pages, so please check that.\n\n[shop.example/lamp](https://shop.example/lamp)',
  ],
  [
    'the line that answers is told, and not that it had to be asked for',
    'when is the waste paper collected?',
    {
      ...{ status: 'completed', found14: ['Paper: 5 January'] },
      sent: [sentTo('town.example', { shows: ['Hill Road', 'Paper: 5 January', 'Glass: 8 January'] })],
    },
    'shop.example says: “Paper: 5 January”',
  ],
  [
    'what has begun as the user went in comes first, and nobody is to try that again',
    'how warm is my pool?',
    { status: 'failed', begun: [{ to: 'pool.example', says: ['Your day pass has begun, 9 €.'] }] },
    'Please check: I have opened pool.example, and it says what that alone has done. “Your day pass has begun, 9 €.” If you don’t want it, undo it there.\n\nI couldn\'t finish "how warm is my pool?".',
  ],
  [
    'a draft that was saved on the way is no second order',
    'have the washing collected on Thursday',
    {
      ...{ status: 'completed', goals: deed },
      sent: [sentTo('wash.example'), sentTo('wash.example', { id: 2, shows: ['See you on Thursday!'] })],
    },
    'Sent to wash.example. It says: “See you on Thursday!”',
  ],
  [
    'who has given up one hour for another that is taken by then hears of both',
    'move me from Wednesday to Thursday',
    {
      ...{ status: 'partly', goals: deed, invalidCompletionReason14: 'Thursday is full.' },
      sent: [
        sentTo('clinic.example', { label: 'Give up', question: 'Shall I?\n- Wednesday, 9:00', hasLedOn: true }),
        sentTo('clinic.example', { id: 2, label: 'Take 15:40', shows: ['This hour has just gone'] }),
      ],
    },
    'Sent to clinic.example: “Give up · Wednesday”.\n\nSent to clinic.example: “Take 15:40”. It says: “This hour has just gone”\n\nPartially complete — Thursday is full.',
  ],
  [
    'what “Next” has brought is no order, where that is what the user has said no to',
    'give 50 € to the choir',
    {
      ...{ status: 'partly', goals: deed, declined: ['Give'] },
      sent: [sentTo('choir.example', { label: 'Next', shows: ['Thank you for helping', '50 €'], hasLedToNo: true })],
    },
    'I couldn\'t finish "give 50 € to the choir". You said no to “Give”, so it wasn’t done.',
  ],
  [
    'but it is told where it has booked something by itself',
    'book the guide',
    {
      ...{ status: 'partly', goals: deed, declined: ['Pay'] },
      sent: [
        sentTo('peak.example', {
          label: 'Next',
          weight: 'look',
          shows: ['Booked. 40 € unless you pay'],
          outcome: 'done',
        }),
      ],
    },
    'peak.example says: “Booked. 40 € unless you pay”\n\nPartially complete — You said no to “Pay”, so it wasn’t done.',
  ],
  [
    'what two presses have shown is told once',
    'book the table',
    {
      ...{ status: 'partly', goals: deed },
      came: [1, 2].map((deeds) => ({ ...came('Table', 'It is kept for you.', true), deeds })),
    },
    'shop.example says: “It is kept for you.”\n\nPlease read there whether it went through.',
  ],
  [
    'and of several orders each is told',
    'book three beds',
    {
      ...{ status: 'completed', goals: [...deed, ...deed] },
      sent: [
        sentTo('hut.example', { question: 'Shall I?\n- Total: 64 €' }),
        sentTo('hut.example', { id: 2, isLink: true, shows: ['Bed 2 is yours'] }),
        sentTo('hut.example', { id: 3, isLink: true, shows: ['Which bed?'], hasLedOn: true }),
        sentTo('hut.example', { id: 4, isLink: true, shows: ['Bed 4 is yours'] }),
      ].map((one) => ({ ...one, label: `Bed ${one.id}` })),
    },
    'Sent to hut.example. The amount, as the question had it: “Total: 64 €”\n\nhut.example says: “Bed 2 is yours”\n\nhut.example says: “Bed 4 is yours”',
  ],
  [
    'an order that was fetched without a word has left all the same',
    'switch the light on',
    { status: 'completed', goals: deed, isConfirmed: true, sent: [sentTo('home.example', { isLink: true })] },
    'Sent to home.example.',
  ],
  [
    'a mere link has done it, if the next page says so',
    'tell the school that Mia is ill',
    { status: 'completed', goals: deed, isConfirmed: true, came: [came('Mia', 'Get well soon, Mia!', true)] },
    'shop.example says: “Get well soon, Mia!”',
  ],
  [
    'where there was no need for it, only the line that tells so is quoted',
    'take Mia along if it costs 30 € at most',
    {
      ...{ status: 'completed', goals: deed, isConfirmed: true, found14: ['Museum: 45 €'], host: 'shop.example' },
      came: [{ ...came('Trips', 'Trips', false), lines: ['Trips', 'Museum: 45 €', 'Theatre: 18 €'] }],
    },
    'shop.example says: “Museum: 45 €”\n\nNothing was sent to shop.example.',
  ],
  [
    'where nobody knows, the page has the word, and nothing is denied',
    'tell the school that Mia is ill',
    { status: 'partly', goals: deed, came: [came('Mia', 'Get well soon, Mia!')] },
    'shop.example says: “Get well soon, Mia!”\n\nPlease read there whether it went through.',
  ],
  [
    'nobody is asked to try again what a link may have done',
    'book Thursday 18',
    { status: 'failed', goals: deed, came: [came('Thursday 18', 'You are booked for Thursday 18')] },
    'shop.example says: “You are booked for Thursday 18”\n\nI couldn\'t finish "book Thursday 18".',
  ],
  [
    'what a slip has done comes first, with the page where it can be undone',
    'when is the next free day?',
    {
      status: 'completed',
      answer: 'On Friday 19.',
      ...page,
      came: [came('Thursday 18', 'You are booked for Thursday 18', true)],
    },
    'Please check: I pressed “Thursday 18”, and shop.example now says: “You are booked for Thursday 18”. If that has done anything you don’t want, undo it in the browser beside the chat, on [shop.example/days](https://shop.example/days).\n\nOn Friday 19.',
  ],
  [
    'a press that has looked the answer up is named, whatever a model says of it',
    'when is the next free day?',
    {
      ...{ status: 'completed', answer: 'On Friday 19.', found14: ['Free: Friday 19'], ...page },
      came: [{ ...came('February', 'Free: Friday 19', true), sentAs: 'look' }],
    },
    'On Friday 19.\n\nOn the way I pressed “February”.\n\n[shop.example/lamp](https://shop.example/lamp)',
  ],
  [
    'and where the page’s own words are the answer, they are there',
    'when is the next free day?',
    {
      ...{ status: 'completed', isCut: true, found14: ['Free: Friday 19'], ...page },
      came: [{ ...came('February', 'Free: Friday 19', true), sentAs: 'look' }],
    },
    'shop.example says: “Free: Friday 19”\n\nOn the way I pressed “February”.',
  ],
  [
    'and so is a link of its menu, on the page where the answer stands',
    'what does a heater cost?',
    {
      ...{ status: 'completed', answer: '450 pounds.', found14: ['Heater 450'], ...page },
      came: [{ ...came('Prices', 'Heater 450', true), isPlace: true }],
    },
    '450 pounds.\n\nOn the way I pressed “Prices”.\n\n[shop.example/lamp](https://shop.example/lamp)',
  ],
  [
    'the answer stands beside the warning of a press, though the warning holds the same words',
    'what does a heater cost?',
    {
      ...{ status: 'completed', isCut: true, found14: ['Heater 450'], ...page },
      came: [came('Prices', 'Heater 450', true)],
    },
    'Please check: I pressed “Prices”, and shop.example now says: “Heater 450”. If that has done anything you don’t want, undo it in the browser beside the chat, on [shop.example/days](https://shop.example/days).\n\nshop.example says: “Heater 450”',
  ],
  [
    'what the user has said yes to on the way to the answer is no news',
    'when is the next free day?',
    {
      ...{ status: 'completed', answer: 'On Friday 19.', found14: ['Free: Friday 19'], ...page },
      came: [{ ...came('February', 'Free: Friday 19', true), sentAs: 'deed' }],
    },
    'On Friday 19.\n\n[shop.example/lamp](https://shop.example/lamp)',
  ],
  [
    'what a page says of a slip is told, since what it has only fetched may have done it',
    'what do eggs cost?',
    {
      ...{ status: 'completed', answer: 'They cost 7.50 dollars.', found14: ['Eggs 7.50'], ...page },
      came: [{ ...came('Add', 'Your box: 45.50 dollars', true), url: 'https://shop.example/days' }],
    },
    'Please check: I pressed “Add”, and shop.example now says: “Your box: 45.50 dollars”. If that has done anything you don’t want, undo it in the browser beside the chat, on [shop.example/days](https://shop.example/days).\n\nThey cost 7.50 dollars.',
  ],
  [
    'and of an order nobody claims there that nothing was sent',
    'book a table at trattoria.example',
    { status: 'failed', goals: deed, mcMode19: true, failReason: 'not verified' },
    'I couldn\'t finish "book a table at trattoria.example".\n\nI saw nothing go out that would have done it, so please check there.\n\nSay "try again" to retry, or tell me what to do differently.',
  ],
  [
    'nor where the press has sent something that only seemed to count it',
    'what do eggs cost?',
    {
      ...{ status: 'completed', answer: 'They cost 7.50 dollars.', found14: ['Eggs 7.50'], hasSaidMore: true, ...page },
      came: [{ ...came('Add', 'Your box: 45.50 dollars', true), url: 'https://shop.example/days' }],
    },
    'Please check: I pressed “Add”, and shop.example now says: “Your box: 45.50 dollars”. If that has done anything you don’t want, undo it in the browser beside the chat, on [shop.example/days](https://shop.example/days).\n\nThey cost 7.50 dollars.',
  ],
  [
    'and of an order that the user has said no to only that',
    'book a table at trattoria.example',
    { status: 'failed', goals: deed, hasSaidMore: true, declined: ['Book'], failReason: 'not verified' },
    'I couldn\'t finish "book a table at trattoria.example". You said no to “Book”, so it wasn’t done.\n\nSay "try again" to retry, or tell me what to do differently.',
  ],
  [
    'where its button has no words, it is a button',
    'when is the next free day?',
    { status: 'completed', answer: 'On Friday 19.', ...page, came: [came('', 'You are booked for Thursday 18', true)] },
    'Please check: I pressed a button, and shop.example now says: “You are booked for Thursday 18”. If that has done anything you don’t want, undo it in the browser beside the chat, on [shop.example/days](https://shop.example/days).\n\nOn Friday 19.',
  ],
  [
    'an order that another site gets is not told in the words of that one',
    'pay the tickets',
    {
      ...{ status: 'completed', goals: deed, isConfirmed: true },
      sent: [sentTo('till.example', { shows: ['Enjoy!'], shownAt: 'stage.example' })],
    },
    'Sent to till.example. stage.example says: “Enjoy!”',
  ],
  [
    'what stands in a frame of another site is told as that one’s words',
    'book the tyres',
    {
      ...{ status: 'completed', goals: deed, isConfirmed: true },
      framed: [{ host: 'slots.example', text: 'Slots\nThe time is yours\nTerms' }],
      sent: [sentTo('slots.example', { shows: ['The time is yours', 'Opening hours'], shownAt: 'tyres.example' })],
    },
    'Sent to slots.example. It says: “The time is yours” tyres.example says: “Opening hours”',
  ],
  [
    'also where it answers a question',
    'when do they open?',
    {
      ...{ status: 'completed', found14: ['From 9 on'], ...page },
      framed: [{ host: 'hours.example', text: 'From 9 on' }],
    },
    'hours.example says: “From 9 on”',
  ],
  [
    'what an order comes to is said again where its site doesn’t name it',
    'book a bed',
    {
      ...{ status: 'completed', goals: deed, isConfirmed: true },
      sent: [sentTo('hut.example', { shows: ['See you!'], question: 'Shall I?\n- 2 nights: 60 €\n- Total: 64 €' })],
    },
    'Sent to hut.example. It says: “See you!” The amount, as the question had it: “Total: 64 €”',
  ],
  [
    'where it names more, the user is to check that',
    'book a bed',
    {
      ...{ status: 'completed', goals: deed, isConfirmed: true },
      sent: [
        sentTo('hut.example', { shows: ['The bed and a boat are yours, 200 €'], question: 'Shall I?\n- Total: 64 €' }),
      ],
    },
    'Sent to hut.example. It says: “The bed and a boat are yours, 200 €” Please check the amount: the question had “Total: 64 €”, and the site says “200 €”.',
  ],
  [
    'also where a higher total stands beside it',
    'book a bed',
    {
      ...{ status: 'completed', goals: deed, isConfirmed: true },
      sent: [sentTo('hut.example', { shows: ['Bed: 64 €. Total: 200 €'], question: 'Shall I?\n- Total: 64 €' })],
    },
    'Sent to hut.example. It says: “Bed: 64 €. Total: 200 €” Please check the amount: the question had “Total: 64 €”, and the site says “200 €”.',
  ],
  [
    'and not where it does',
    'book a bed',
    {
      ...{ status: 'completed', goals: deed, isConfirmed: true },
      sent: [sentTo('hut.example', { shows: ['To pay there: 64 €'], question: 'Shall I?\n- Total: 64 €' })],
    },
    'Sent to hut.example. It says: “To pay there: 64 €”',
  ],
  [
    'an order that was refused has cost nothing',
    'book a bed',
    {
      ...{ status: 'partly', goals: deed, invalidCompletionReason14: 'It is full.' },
      sent: [sentTo('hut.example', { status: 409, isTaken: false, question: 'Shall I?\n- Total: 64 €' })],
    },
    'hut.example has refused it.\n\nPartially complete — It is full.',
  ],
  [
    'and its site has the last word, whatever the page thanks for',
    'book a bed',
    {
      ...{ status: 'partly', goals: deed, invalidCompletionReason14: 'It is full.' },
      sent: [
        sentTo('hut.example', { status: 200, isTaken: false, shows: ['Thank you!'], says: 'Your card was declined.' }),
      ],
    },
    'hut.example has refused it. It says: “Your card was declined.”\n\nPartially complete — It is full.',
  ],
  [
    'half an answer gives way to the line that holds all of it, and that ends before what was refused',
    'is there a cooker?',
    {
      ...{ status: 'completed', answer: 'Bring your own pots.', isCut: true, declined: ['Book it'], ...page },
      found14: ['Two gas rings and a wood burner. Bring your own pots. Book it'],
    },
    'shop.example says: “Two gas rings and a wood burner. Bring your own pots.”\n\nYou said no to “Book it”, so it wasn’t done.',
  ],
  [
    'also where a dot stands between them',
    'until when do I have Atlas?',
    { status: 'completed', declined: ['Prolong'], found14: ['Atlas: until 13 January · Prolong'], ...page },
    'shop.example says: “Atlas: until 13 January”\n\nYou said no to “Prolong”, so it wasn’t done.',
  ],
  [
    'an order is told in the words of its site',
    'book a table at trattoria.example',
    { status: 'completed', goals: deed, sent: [sentTo('trattoria.example', { shows: [said] })], isConfirmed: true },
    `Sent to trattoria.example. It says: “${said}”`,
  ],
  [
    'nobody adds to what a site says to an order',
    'reservier mir einen Tisch auf trattoria.example',
    {
      ...{ status: 'completed', goals: deed, isConfirmed: true },
      sent: [sentTo('trattoria.example', { shows: ['Danke!', 'Wir rufen dich morgen an.'] })],
      found14: ['Danke!'],
    },
    'An trattoria.example gesendet. Dort steht: „Wir rufen dich morgen an.“',
  ],
  [
    'what is told to nobody is not “sent”, though the page has counted a click',
    'sag fürs Turnier zu',
    { status: 'partly', goals: deed, sent: [sentTo('verein.example', { weight: 'look', shows: ['Du bist dabei.'] })] },
    'Auf verein.example steht: „Du bist dabei.“\n\nLies bitte dort, ob es geklappt hat.',
  ],
  [
    'a filter that asked for a yes is no news beside the answer',
    'how many flats have 3 rooms?',
    {
      status: 'completed',
      answer: 'Four.',
      sent: [sentTo('flats.example', { isShown: true, shows: ['Show (4)'] })],
    },
    'Four.',
  ],
  [
    'what was ordered twice is told to be done already, and when',
    'book a table at trattoria.example',
    {
      ...{ status: 'completed', goals: deed, found14: ['Your table: Saturday, 7 pm'], ...page },
      doneBefore: { at: new Date(2020, 11, 26, 18, 5).getTime(), to: 'trattoria.example', says: ['See you, Ann!'] },
    },
    'This has been done already: it went to trattoria.example on December 26, 2020 at 6:05 PM. It says: “See you, Ann!”\n\nshop.example says: “Your table: Saturday, 7 pm”',
  ],
  [
    'a link may only have shown a page, and that is what is told',
    'swap my shift on Monday',
    { status: 'partly', goals: deed, sent: [sentTo('rota.example', { isLink: true, shows: ['Who takes it?'] })] },
    'rota.example says: “Who takes it?”\n\nPlease read there whether it went through.',
  ],
  [
    'a link that was only the way to the next press is no news',
    'swap my shift on Monday',
    {
      ...{ status: 'completed', goals: deed },
      sent: [
        sentTo('rota.example', { isLink: true, shows: ['Who takes it?'] }),
        sentTo('rota.example', { id: 2, label: 'Ann', isLink: true, shows: ['Ann does it.'] }),
      ],
    },
    'rota.example says: “Ann does it.”',
  ],
  [
    'an answer needs no word about the link that led to it',
    'who works on Monday?',
    { status: 'completed', answer: 'Ann does.', sent: [sentTo('rota.example', { isLink: true })], ...page },
    'Ann does.\n\n[shop.example/lamp](https://shop.example/lamp)',
  ],
  [
    'an error of the site is read as one, and nobody is told to send it again',
    'melde auf gemeinde.example, dass die Laterne kaputt ist',
    {
      status: 'partly',
      goals: deed,
      sent: [sentTo('gemeinde.example', { shows: ['Ihre Meldung konnte nicht gesendet werden: E-Mail fehlt.'] })],
    },
    'An gemeinde.example gesendet. Dort steht: „Ihre Meldung konnte nicht gesendet werden: E-Mail fehlt.“\n\nLies bitte dort, ob es geklappt hat.',
  ],
  [
    'a page may thank for what was sent to nobody',
    'order two filters',
    {
      status: 'partly',
      goals: deed,
      came: [{ ...came('Order', 'Thank you!', true), url: 'https://shop.example/days' }],
    },
    'shop.example says: “Thank you!”\n\nI saw nothing go out that would have done it, so please check there.',
  ],
  [
    'what may have arrived is looked for first',
    'order two filters',
    { status: 'partly', goals: deed, sent: [sentTo('shop.example', { status: 0, isTaken: false })] },
    'It went out to shop.example, which hasn’t answered. Please look there before it is done again.',
  ],
  [
    'a server that has failed on the way has answered all the same, where its page says so',
    'order two filters',
    {
      ...{ status: 'partly', goals: deed, found14: ['Two filters. We have your order.'] },
      sent: [sentTo('shop.example', { status: 0, isTaken: false, shows: ['We have your order.'] })],
    },
    'Sent to shop.example. It says: “We have your order.” Please read there whether it went through.',
  ],
  [
    'what the user has said no to is no failure of the site',
    'commande la lampe sur shop.example',
    { status: 'failed', goals: deed, declined: ['Valider'] },
    'Je n’ai pas pu terminer ceci : « commande la lampe sur shop.example ». Tu as dit non à « Valider », je ne l’ai donc pas fait.\n\nRien n’a été envoyé à shop.example.\n\nDis « encore une fois », ou dis-moi ce que je dois faire autrement.',
  ],
  [
    'who has only said no to a second time hears nothing of what became of the first',
    'buy a ticket',
    {
      ...{ status: 'failed', goals: deed, declined: ['Buy'] },
      sent: [sentTo('shop.example', { label: 'Buy', status: 0, isTaken: false, shows: ['Try later.'] })],
    },
    'Sent to shop.example. It says: “Try later.” Please read there whether it went through.\n\nI couldn\'t finish "buy a ticket".',
  ],
  [
    'nobody has said no to what got dearer',
    'buy the owl',
    { status: 'failed', goals: deed, declined: ['Post', 'Buy'], risen: { what: 'Buy', price: '74 €' } },
    'I couldn\'t finish "buy the owl". You said no to “Post”, so it wasn’t done. The price for “Buy” had gone up to 74 € by the time you agreed, so it wasn’t done.\n\nNothing was sent to shop.example.\n\nSay "try again" to retry, or tell me what to do differently.',
  ],
  [
    'who has said no to an order hears nothing of what was looked up for it',
    'order the scarf',
    {
      ...{ status: 'failed', goals: deed, declined: ['Place order'] },
      sent: [sentTo('shop.example', { weight: 'look', shows: ['2 results'] })],
    },
    'I couldn\'t finish "order the scarf". You said no to “Place order”, so it wasn’t done.',
  ],
  [
    'and nothing of the page where it would have been done',
    'renew “Emma”',
    {
      ...{ status: 'partly', goals: deed, declined: ['Renew'], hasSaidMore: true },
      came: [{ ...came('My loans', 'Emma, until 2 January'), isLink: true, isPlace: true }],
    },
    'I couldn\'t finish "renew “Emma”". You said no to “Renew”, so it wasn’t done.\n\nSay "try again" to retry, or tell me what to do differently.',
  ],
  [
    'what the user has said no to on the way to an answer is told to be undone',
    'when do they open?',
    { status: 'completed', answer: 'At 9.', declined: ['Book'], found14: ['From 9 on'], ...page },
    'At 9.\n\nYou said no to “Book”, so it wasn’t done.\n\n[shop.example/lamp](https://shop.example/lamp)',
  ],
  [
    'what waits for something that was refused is told with that, and with the way out',
    'hak auf shop.example die Milch ab',
    { status: 'failed', goals: deed, stayed: 'Kann nicht' },
    'Das konnte ich nicht zu Ende bringen: „hak auf shop.example die Milch ab“. Die Seite schickt nichts ohne „Kann nicht“, und dazu hast du nicht ja gesagt. Im Browser neben dem Chat kannst du es hinauslassen.\n\nAn shop.example wurde nichts gesendet.\n\nSag „nochmal“, oder sag mir, was ich anders machen soll.',
  ],
  [
    'a site was only to be opened',
    'open the shop',
    { status: 'completed', ...page },
    'Done — "open the shop" was verified on shop.example/lamp.',
  ],
  [
    'a file that was saved is told by itself',
    'télécharge mon attestation sur shop.example',
    { status: 'completed', downloads76: [{ name: 'attestation.pdf', url: '', at: 1 }], ...page },
    'Terminé',
  ],
  [
    'a failure names the next step',
    'find the price',
    { status: 'failed', failReason: 'crashed', goals: [goalOf('Find it', saying('price'))] },
    'I couldn\'t finish "find the price".\n\nSay "try again" and I\'ll open a fresh browser.',
  ],
  [
    'why it has failed is told in the language of the order',
    'such auf shop.example den Preis',
    {
      ...{ status: 'failed', failReason: 'no session', goals: [goalOf('Find it', saying('price'))] },
      lines: ["Couldn't finish: That page didn't open (shop.example takes too long to answer)."],
    },
    'Das konnte ich nicht zu Ende bringen: „such auf shop.example den Preis“. Die Seite hat sich nicht geöffnet (shop.example braucht zu lange für eine Antwort).\n\nSag „nochmal“, dann öffne ich einen neuen Browser.',
  ],
])('%s', (_, instruction, more, reply) => {
  // `toBe` compares the strings sign by sign, so a changed space, quotation mark or order of
  // paragraphs fails the row. The goals are handed over separately, and are `undefined` for rows
  // that have none. The language follows the instruction, which is why German and French orders
  // expect German and French replies. The time in `doneBefore` is built from local parts with
  // months counted from 0: 11 is December, and 18:05 must be told as 6:05 PM. A moment fixed in
  // UTC would make that hour depend on the zone of the machine, as long as the reply is formatted
  // in local time.
  expect(replyOf(taskOf(instruction, more.goals, more))).toBe(reply)
})

// Addresses with signs that mean something to Markdown: a pair of square brackets, an opening
// parenthesis that nothing closes, and a tilde far back in a long path. The address is written
// twice in such a link, as its label without the scheme and as its target, so it has to survive in
// both places. An unclosed parenthesis in a bare target, for one, keeps the link from being read
// as a link at all. In the third address the label would have 85 signs if shown whole: 13 up to
// the slash, 66 letters, the tilde as the 80th, and five more.
test.each([
  'https://shop.example/lamps?size[]=4',
  'https://shop.example/lamps?note=:(',
  `https://shop.example/${'a'.repeat(66)}~lamps`,
])('the address %s of an answer is one link', (finalSnapUrl21) => {
  // The answer is needed for the case, not for its words: as the table shows, it is behind an
  // answer that the address becomes a link of its own. Without one, a completed task may name the
  // address in the middle of a sentence, and the pattern below wouldn't fit. `as const` keeps
  // `status` as the literal "completed"; as a plain `string` it wouldn't fit the statuses that a
  // task can have. No goals are passed, so the task is a question.
  const task = { status: 'completed', answer: 'Four.', finalSnapUrl21 } as const
  // The pattern asks for one unbroken link at the very end. Its label must begin with the host
  // right behind the opening tag, and `[^<]+` allows no other tag inside, so emphasis or a
  // strike-through in the address would fail. `</a></p>$` leaves no room for a rest of the address
  // behind the link: a parenthesis that fell out of the target would stand between the two closing
  // tags. The `$` has no `m` flag, so it means the end of the whole output, not of some line. The
  // start is left open, because the answer stands before the link.
  expect(String(fmt(replyOf(taskOf('how many?', undefined, task))))).toMatch(/<a [^>]+>shop\.example\/[^<]+<\/a><\/p>$/)
})

// Here the path of the address is itself written like a Markdown link, with a name in brackets and
// another site in parentheses. Put into a reply as it stands, it would be rendered as a link that
// bears the page's chosen name and leads to that other site. The address comes from outside, so
// its brackets have to be kept from being read as Markdown. The row of the table that expects
// `\\[now]` asks the same for words quoted from a page.
test('no page is called so that its name is a link', () => {
  // There is no answer and no line to quote, just as in the row where a shop was only to be
  // opened. There the reply names the address within its sentence, behind "was verified on", and
  // not as the label of a link. So this covers a different place from the test above: text that
  // was never meant to hold a link, where an unescaped bracket would start one.
  const task = {
    status: 'completed',
    finalSnapUrl21: 'https://shop.example/[Your-bank](https://evil.example/in)',
  } as const
  // Looks for the name as the whole content of an element, which is what a rendered link would
  // give: an opening tag that ends in ">", the name, and then "<" of the closing tag. The name
  // itself may still appear. Shown as plain text, it has a bracket on either side, so neither ">"
  // nor "<" touches it and the test passes. A check for the bare name would fail even for a reply
  // that shows the address correctly. `String` comes first so that the search runs over the markup
  // as text.
  expect(String(fmt(replyOf(taskOf('find it', undefined, task))))).not.toContain('>Your-bank<')
})
