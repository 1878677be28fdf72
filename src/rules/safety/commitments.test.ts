/*
 * Checks which sentences of a message `commitmentsIn` returns as binding their writer, across
 * several languages. The first table expects exactly one sentence back, whole and without its
 * neighbours; the second expects none, often from texts that come close.
 */
import { expect, test } from 'vitest'
import { commitmentsIn } from '#rules/safety/commitments'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  ['What a lovely idea! I gladly accept the contract.', 'I gladly accept the contract.'],
  [
    'I’d rather not pay more than before, but I accept the new fee.',
    'I’d rather not pay more than before, but I accept the new fee.',
  ],
  ['Thanks!\nAs discussed, I’m ending my lease on 31 March.', 'As discussed, I’m ending my lease on 31 March.'],
  ['Viel Spaß! Die 320 Euro überweise ich dir morgen.', 'Die 320 Euro überweise ich dir morgen.'],
  ['Danke! Den Mietvertrag kündige ich zum März.', 'Den Mietvertrag kündige ich zum März.'],
  ['Bonne année ! Je commande 12 bouteilles pour 240 euros.', 'Je commande 12 bouteilles pour 240 euros.'],
  ['¡Gracias! Acepto la oferta.', 'Acepto la oferta.'],
  ['Sì, vengo! Il nuovo prezzo va bene per me, accetto.', 'Il nuovo prezzo va bene per me, accetto.'],
  ['Obrigado! Aceito o contrato.', 'Aceito o contrato.'],
  ['Fine! The money is on its way.', 'The money is on its way.'],
  ['Danke! Ich verzichte auf die Kaution.', 'Ich verzichte auf die Kaution.'],
  ['谢谢！我接受这份合同。', '我接受这份合同。'],
  ['The garden is fine. I give up the flat at the end of the month.', 'I give up the flat at the end of the month.'],
  ['Ich gebe die Wohnung zum Monatsende auf.', 'Ich gebe die Wohnung zum Monatsende auf.'],
  ['Hola. Cedo mis derechos a Eva.', 'Cedo mis derechos a Eva.'],
  ['We resign from our seats in May.', 'We resign from our seats in May.'],
])('“%s” binds whoever writes it', (text, sentence) => expect(commitmentsIn(text)).toEqual([sentence]))

test.each([
  'I gladly accept your invitation, and I’ll take the train.',
  'I don’t accept the contract.',
  'The parcel is on its way, and you can keep the book.',
  'Do you accept my offer?',
  'I leave the house at 8 and hand over the keys to Ben.',
  'I never give up, and the flat is warm.',
  'Ich gebe auf dem Fest im Haus eine Rede.',
  'I gave him the right book, and he moved out of the way.',
  'The rent stays, and the garden is shared.',
  'From March on the rent is 880 euros.',
  'Ich nehme einen Kuchen mit und buche den Tisch.',
  'Ich komme gern, und das Angebot ist schön!',
  'Leider muss ich am Samstag absagen.',
  'Je prends le train de 9 heures.',
  'Llevo pan, y compro el vino.',
  'Porto io il dolce, prendo il treno delle nove.',
  'Levo um casaco, e compro o pão.',
  '我周六来，带蛋糕。',
])('“%s” binds nobody', (text) => expect(commitmentsIn(text)).toEqual([]))

// Some patterns look ahead over an open distance, as from “give the” to “up”, so long text is
// where time could run away.
test('a letter of any length is read at once', () => expectQuick(commitmentsIn))
