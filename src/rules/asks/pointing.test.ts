/*
 * Checks how a pronoun is recognised and then replaced by the thing named earlier. `withThing`
 * tries its patterns in order and uses the first that matches, so moving or widening one can
 * change rows of another language; the rows at the end match none and must come back untouched.
 */
import { expect, test } from 'vitest'
import { pointsBack, withThing } from '#rules/asks/pointing'

// The pattern has to cover the whole phrase, so "Italy" and "that film" fail despite how they
// begin.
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

// "perlas" stays because the Spanish form wants two letters before "er", and "charla" is excluded
// by name. A lone "买" has no pronoun, so the thing is added at the end.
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
