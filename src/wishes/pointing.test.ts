/*
 * Checks how an order that names nothing of its own is told from one that says something, and how
 * a pronoun gives way to the thing it stands for. The tables work in pairs: phrases that look
 * alike but have to come out differently. A new wording therefore needs a row among its near
 * misses too.
 */
import { expect, test } from 'vitest'
import { isYetToWrite, keepsOnlyThis, meansTold, pointsBack, withThing } from '#wishes/pointing'

// The whole phrase has to match, so “Italy” and “Das Boot” fail although they begin like “it” and
// “das”.
test.each([
  ['that', true],
  ['It.', true],
  ['all of them', true],
  ['das', true],
  ['这个', true],
  ['that film', false],
  ['Italy', false],
  ['Das Boot', false],
  ['', false],
])('"%s" stands for what was said before: %s', (thing, points) => expect(pointsBack(thing)).toBe(points))

// The first form that fits is used, and only once. “comprá-las” loses “á-las” and gets “ar velas”;
// “de les acheter” turns to “d'acheter” because of the vowel. Text that fits no form comes back
// unchanged: “perlas” has too few letters before “erlas” to be a verb.
test.each([
  ['to buy them tomorrow', 'candles', 'to buy candles tomorrow'],
  ['tomorrow to pick it up', 'the cake', 'tomorrow to pick the cake up'],
  ['to pick up those at 5', 'the shirts', 'to pick up the shirts at 5'],
  ['morgen daran, sie zu kaufen', 'Kerzen', 'morgen daran, Kerzen zu kaufen'],
  ['daran, sie abzuholen', 'Kerzen', 'daran, Kerzen abzuholen'],
  ['mañana comprarlas', 'velas', 'mañana comprar velas'],
  ['demain de les acheter', 'des bougies', "demain d'acheter des bougies"],
  ['demain de la prendre', 'une lampe', 'demain de prendre une lampe'],
  ['domani di comprarle', 'candele', 'domani di comprare candele'],
  ['amanhã de comprá-las', 'velas', 'amanhã de comprar velas'],
  ['amanhã de comprar elas', 'velas', 'amanhã de comprar velas'],
  ['明天买它们', '蜡烛', '明天买蜡烛'],
  ['买', '蜡烛', '买蜡烛'],
  ['明天 买', '蜡烛', '明天 买蜡烛'],
  // These mean something else.
  ['to call Ann tomorrow', 'candles', 'to call Ann tomorrow'],
  ["that it's urgent", 'candles', "that it's urgent"],
  ['that it rains', 'candles', 'that it rains'],
  ['an die Karten', 'Kerzen', 'an die Karten'],
  ['sacar las perlas', 'velas', 'sacar las perlas'],
  ['mañana la charla', 'velas', 'mañana la charla'],
  ['demain de la facture', 'du lait', 'demain de la facture'],
  ["demain de l'atelier", 'du lait', "demain de l'atelier"],
  ['fermer la porte', 'bougies', 'fermer la porte'],
])('behind an order that names it, “%s” with “%s” is “%s”', (text, thing, whole) => {
  expect(withThing(text, thing)).toBe(whole)
})

// Up to two words may stand between “this” and the kind of text, as in “this lentil soup recipe”.
test.each([
  ...['that', 'this recipe', 'those tips', 'this lentil soup recipe', 'that idea about the fair', 'the recipe above'],
  ...[
    'your last answer',
    'this workout',
    'dieses Rezept',
    'deine Antwort',
    'esta receta vegana',
    'cette recette de crêpes',
  ],
  ...['questa idea', 'esta dica', '这个食谱'],
])('“%s” is what was told before', (thing) => expect(meansTold(thing)).toBe(true))

// “This Friday” is built like “this workout”, and only the meaning of its second word keeps it
// out.
test.each([
  ...[
    'this house was built in 1900',
    'this Friday',
    'this Friday is off',
    'this recipe needs more salt',
    'this tap leaks',
  ],
  ...['this idea came from Ben', 'those blue shoes pinch', 'that Anna moved', 'a clock for cats', 'the plumber'],
  ...['diese Woche kommt sie am Mittwoch', 'esta semana no hay clase', 'cette recette manque de sel'],
])('“%s” tells something itself', (thing) => {
  // Both are denied, as a phrase that isn't told before could still be taken for a text to write.
  expect(meansTold(thing)).toBe(false)
  expect(isYetToWrite(thing)).toBe(false)
})

// Either a topic follows, as behind “lyrics”, or something counts the text, as “a” does in “a
// joke”.
test.each([
  ...[
    '3 ideas for a party',
    'the lyrics of Imagine',
    'the steps for changing a tyre',
    'a joke',
    'tips for packing',
    'recipes for 12 people',
  ],
  ...['drei Ideen für die Party', 'la letra de la canción', 'les paroles de la chanson'],
])('“%s” has yet to be written', (thing) => expect(isYetToWrite(thing)).toBe(true))

// Ten digits at the end are enough for `endsInNumber`, which asks for six. The garage has only
// two, and is kept out as a contact with a digit in it.
test.each([
  ['3 eggs'],
  ['the plumber comes at nine'],
  ['the meeting with Anna'],
  ['a new idea came to me'],
  ['the code is in the drawer'],
  ['the address of the vet is Main Street'],
  ['le numéro du plombier 06 12 34 56 78'],
  ["l'adresse du garage 12 rue des Lilas"],
])('“%s” is written as it stands', (thing) => expect(isYetToWrite(thing)).toBe(false))

// One word that isn't known is enough to fail, and so is a colon. “Regalo” ends in “alo” just as
// “anótalo” does, so the ending alone can't decide.
test.each([
  ['Save this recipe', true],
  ['save that for later pls', true],
  ['put this in my notes', true],
  ['Merk dir das bitte', true],
  ['Save this: milk is in the cellar', false],
  ['note that it is good', false],
  ['remember this Friday is off', false],
  ['write down the lyrics of Imagine', false],
  ["don't save this recipe", false],
  ['note-le', true],
  ['anótalo', true],
  ['anota el regalo', false],
])('“%s” names nothing of its own: %s', (order, isAlone) => expect(keepsOnlyThis(order)).toBe(isAlone))
