/*
 * Checks when a user's message is enough to carry out a model's order without asking the model
 * again. Each row pairs a message with the body of an order block, which is parsed by the real
 * block reader and judged against a small saved chat. The first table holds messages that bear
 * their order out, the second holds ones that share words or numbers with it but may mean
 * something else. The last test adds an earlier order, since a short follow-up can lean on what
 * the chat has just done.
 */
import { expect, test } from 'vitest'
import { isBorneOut } from '#turn/orders/is-borne-out'
import { ordersIn } from '#wishes/blocks'
import { savedChat } from '../../../tests/support/saved-state'

const borneOut = (text: string, order: string, before?: string) => {
  const chat = savedChat('c', before ? ['Hi', 'Done'] : [])
  // The second message is the app's answer, and its stored block is what isBorneOut compares with
  // the new order's name to tell whether the user goes on with the same thing. Without an earlier
  // order the chat stays empty, so a row has to stand on its own words.
  if (before) Object.assign(chat.messages[1]!, { ordered: `\`\`\`${before}\n\`\`\`` })
  const { orders } = ordersIn(`\`\`\`${order}\n\`\`\``)
  // Only the first order is judged, but the whole list goes along, because a sentence may be
  // covered by several orders together.
  return isBorneOut(orders[0]!, orders, text, chat)
}

// One part of a message is enough, so talk around it does no harm: "6.50 euro for peaches" bears
// out the peaches though cheese follows. Rows without punctuation matter as well. "milk bread
// calpol and a birthday card for Ann" passes because the order has split it into four things and
// each word that counts stands in one of them.
test.each([
  ['coffee 2.90', 'log\ncoffee €2.90'],
  ['not picking up. again at 5', 'reminder\ntoday 17:00 | ring Julian at the timber yard'],
  ['at the market. 6.50 euro for peaches, 4 for cheese', 'log\npeaches €6.50'],
  ['coffee n toast 3.40', 'log\ncoffee and toast €3.40'],
  ['got the dog food, 23 euros!! they had no milk', 'log\ndog food €23'],
  ['kebab 4.50, dont judge', 'log\nkebab €4.50'],
  ['took 2 ibuprofen. my back is killing me', 'log\n2 ibuprofen'],
  ['7 hours sleep!! back is nearly human', 'log\nslept 7 hours'],
  ['rentré. pizza 9,50 avec jonas', 'log\npizza 9,50 €'],
  ['y a las 6 llamar a mi madre, hoy cumple 70', 'reminder\ntoday 18:00 | llamar a mi madre'],
  [
    'work at 6. tell me at quarter past 5 to get my shirt out of the dryer',
    'reminder\ntoday 17:15 | get my shirt out of the dryer',
  ],
  ['vendu. épinards et ricotta sur la liste', 'list\nliste | add | épinards, ricotta'],
  ['aggiungi olio motore e candele', 'list\nspesa | add | olio motore, candele'],
  ['agora não dá, lembra-me outra vez às 5', 'reminder\ntoday 17:00 | ligar ao senhorio'],
  ['he wants ash not pine, 4 doors, note that too', 'note\nWardrobe: ash, not pine, 4 doors'],
  ['and a goal, fix the shed roof by the end of july', 'goal\nfix the shed roof'],
  ['idea for the cafe, soup in jars that people bring back', 'idea\nsoup in jars that people bring back'],
  ['jo cant, sunday then', 'planned\ndinner with jo | move | sunday 19:00'],
  ['he texted, it’s nine now', 'planned\nthe plumber | move | 9:00'],
  [
    'rang him. its thursday week at quarter past 10 and im driving him',
    'reminder\n2027-01-07 10:15 | drive Dad to the chiropodist',
  ],
  ['have to leave for work at 7 tonight remind me at ten to', 'reminder\ntoday 18:50 | leave for work at 7'],
  [
    'milk bread calpol and a birthday card for Ann',
    'list\nshopping | add | milk, bread, calpol, a birthday card for Ann',
  ],
  [
    'hoy viene Carmen a las seis y media así que recuérdame a las cinco que tengo que ir a comprar el pan',
    'reminder\nhoy 17:00 | ir a comprar el pan',
  ],
  ['broodje en koffie 8,75', 'log\n8,75 euro uitgegeven aan een broodje en koffie'],
])('“%s” bears out %j', (text, order) => expect(borneOut(text, order)).toBe(true))

// False does not refuse an order here. It only means that whyNot goes on to ask the model once
// more, so a row belongs in this table as soon as its message could be mere talk. Copying proves
// nothing either: "every now, then i get a little bit lonely" repeats nine of the message's ten
// words, above the 0.8 share at which isCopied turns an order down. A delete is turned down
// whatever the message says, because both changesWhatIsThere and the check after it reject that
// way.
test.each([
  ['my brother spent 200 euros on shoes', 'log\nshoes €200'],
  ['and the rice, actually no keep the rice', 'list\nshopping | remove | rice'],
  ['the tickets cost 40 each', 'log\ntickets €40'],
  ['they want 300 for the bike', 'log\nbike €300'],
  ['is it smart to spend 400 on a bike', 'log\nbike €400'],
  ['if i spent 5 a day on coffee it would be 1825', 'log\ncoffee €5'],
  ['i saw him again at 5, ring ann said', 'reminder\ntoday 17:00 | ring Ann'],
  ['tom bought a new bike for 400', 'log\nbike €400'],
  ['dont log the 5 km yet', 'log\nran 5 km'],
  ['maybe i should run 5 km', 'log\nran 5 km'],
  ['Oma erinnert mich immer um 8 ans Essen', 'reminder\ntoday 20:00 | Essen'],
  ['ya puse una alarma a las 7', 'reminder\ntomorrow 7:00 | alarma'],
  ['dinner at 8, mum is coming', 'reminder\ntoday 20:00 | dinner'],
  ['my wife put wine on the shopping list', 'list\nshopping | add | wine'],
  ['my wife put wine on the shopping list', 'list\nshopping | add | my wife put wine on the shopping list'],
  ['ann wants milk, eggs and flour', 'list\nshopping | add | milk, eggs, flour'],
  ['rain, wind and no umbrella', 'list\nshopping | add | rain, wind, umbrella'],
  ['every now and then i get a little bit lonely', 'list\nshopping | add | every now, then i get a little bit lonely'],
  ['you woke me at 7 reminding me of nothing', 'reminder\ntoday 7:00 | nothing'],
  ['kaartjes kosten 40 per stuk', 'log\n40 euro uitgegeven aan kaartjes'],
  ['i set an alarm for 7 already', 'reminder\ntomorrow 7:00 | alarm'],
  ['you forgot to remind me at 9', 'reminder\ntoday 9:00 | you forgot'],
  ['there is no need to remind me at 9', 'reminder\ntoday 9:00 | no need'],
  ['i hate it when they remind me at 9', 'reminder\ntoday 9:00 | i hate it'],
  ['danke fürs erinnern', 'reminder\ntomorrow 9:00 | danke fürs erinnern'],
  [
    'jetzt is die ganze liste weg, super gemacht echt',
    'list\nshopping | add | jetzt is die ganze liste weg, super gemacht echt',
  ],
  ['i always eat at 1', 'reminder\ntoday 13:00 | eat'],
  ['we were at the cinema at 8', 'reminder\ntoday 20:00 | cinema'],
  ['might go for a run at 6, my knee is better', 'reminder\ntoday 18:00 | run'],
  ['my sister has a match on thursday at 11', 'reminder\nThursday 11:00 | match'],
  ['did i add raisins', 'list\nshopping | add | raisins'],
  ['raisins', 'list\nshopping | add | raisins'],
  ['my goal was silly, fix the roof first', 'goal\nfix the roof first'],
  ['remind me at 5, no wait, she comes home', 'reminder\ntoday 17:00 | she comes home'],
  ['my boss said, note the hours', 'note\nthe hours'],
  ['no idea what to cook', 'idea\nwhat to cook'],
  ['i usually eat at 1 but today im starving', 'planned\neat | move | 13:00'],
  ['the match starts at 8 tonight', 'planned\ncall Ben | move | 20:00'],
  ['das Spiel fängt um 20 Uhr an, leider', 'planned\nBen | move | 20:00'],
  ['i have friday off, no plans', 'planned\nplumber | move | friday'],
  ['salt’s gone up again, crazy prices', 'list\nshopping | remove | salt'],
  ['the evening one makes me sleepy', 'planned\nevening | delete'],
  ['shops are closed on sunday here, you know', 'planned\nbuy flowers | move | sunday 10:00'],
])('“%s” leaves open whether %j is meant', (text, order) => expect(borneOut(text, order)).toBe(false))

test('“and raisins” goes on with the list', () => {
  const before = 'list\nshopping | add | milk'
  // The earlier list order opens the last check in isBorneOut, where "and" counts as idle and
  // "raisins" stands in the order. The bare "raisins" in the table above fails for want of that
  // earlier order.
  expect(borneOut('and raisins', 'list\nshopping | add | raisins', before)).toBe(true)
  // Sentences are checked one at a time. "and so" names nothing that was ordered, and "mum loves
  // raisins" has words the order lacks, so going on with the list is not enough by itself.
  expect(borneOut('and so. mum loves raisins', 'list\nshopping | add | raisins', before)).toBe(false)
})
