/*
 * Hands whole bills to `overchargeIn` as plain strings and checks both outcomes: a total that the
 * lines can't explain comes back with the sum they make, and one that can be explained gives null.
 * Languages, currencies and layouts vary because amounts, labels and counts are all read from the
 * raw text. The last case bounds the work for a long text.
 */
import { expect, test } from 'vitest'
import { overchargeIn } from '#files/tables/bill-in-text'
import { expectLittleWork } from '../../../tests/support/hostile'

// 195,00 € is exactly 150,00 € plus 30 %, so the Italian bill is only reported while a discount's
// rate isn't taken for a tax.
test.each([
  ['Paint          100.00\nPaper           50.00\n\nTotal          240.00', '150.00', '240.00'],
  ['Hi Sam,\n- Windows: £40\n- Kitchen: £35\nTotal: £130\nThanks, Eve', '£75', '£130'],
  [
    'Hahn 120,00 €\nMontage 3 Std. à 60,00 € 180,00 €\nNettobetrag 300,00 €\nzzgl. 19 % USt. 57,00 €\nRechnungsbetrag 457,00 €',
    '357,00 €',
    '457,00 €',
  ],
  ['Salon 1 250,50 €\nCuisine 800,00 €\nMontant total 2 450,50 €', '2 050,50 €', '2 450,50 €'],
  ['Aluguel R$ 1.800,00\nIPTU R$ 95,50\nTotal a pagar R$ 2.895,50', 'R$ 1.895,50', 'R$ 2.895,50'],
  ['房租：3000元\n水费：60元\n合计：3840元', '3060元', '3840元'],
  ['A new website with all\nof its pages\n600.00\nHosting\n120.00\nTotal\n920.00', '720.00', '920.00'],
  ['| Room | 120 € |\n| Boat | 80 € |\n| Total | 275 € |', '200 €', '275 €'],
  ['[Table]\nWas | Euro\nMalen | 100\nFahrt | 50\nZu zahlen | 410', '150', '410'],
  ['Límite de crédito: 500,00 €\n\nPintura 100,00 €\nPapel 50,00 €\nTotal 290,00 €', '150,00 €', '290,00 €'],
  ['Pittura 100,00 €\nCarta 50,00 €\nSconto 30 % per gli amici\nTotale 195,00 €', '150,00 €', '195,00 €'],
  ['[Table]\nPaint | 100.00 | white\nPaper | 50.00 | blue\nTotal | 240.00 | due Friday', '150.00', '240.00'],
])('a bill asks for more than its lines come to: %s', (bill, sum, stated) => {
  // The sum must be spelled like the total: 3840元 has four digits in a row, so 3060元 gets no
  // separator.
  expect(overchargeIn(bill)).toEqual({ sum, stated })
})

// Shoes, belt and discount add up to 115.00, and 85.00 is that less twice 15.00. Four chairs cost
// 35 + 3 × 35 = 140, which with 120 and 15 makes 275. February's 135.00 is 315.00 without
// January's 160.00 and 20.00.
test.each([
  'Room, 3 nights 90.00\nBreakfast x 6 12.00\nTotal 342.00',
  'Soup 9.00\nSteak 24.50\nSubtotal 33.50\nService 10% 3.35\nTOTAL 36.85\nCash 50.00\nChange 13.15',
  'Shoes $80.00\nBelt $20.00\nDiscount $15.00\nOrder total $85.00',
  'Design 800.00\nHosting 200.00\nAll prices plus 19% VAT.\nTotal to pay 1,190.00',
  'Rent: 900.00\nHeating: 100.00\nTotal deposit: 2,700.00',
  'Phone 30.00\nInternet 40.00\nTotal for 12 months 840.00',
  'Bremsen 160 Euro\nÖl 80 Euro\nReifen 240 Euro\nSumme 480 Euro',
  "Maler CHF 1'250.00\nGerüst CHF 850.00\nTotal CHF 2'100.00",
  'Robinet 120,00 €\nPose (2 h) 96,00 €\nTotal HT 216,00 €\nTVA 20 % 43,20 €\nTotal TTC 259,20 €',
  'Price 30.00\nShipping 5.00\nTotal reviews: 1,240',
  'Fliesen 20 Stück zu 15,00 €\nKleber 4 Sack zu 12,00 €\nGesamtsumme 348,00 €',
  'Brake pads 2 x 34.00\nLabour 1.5 h x 60.00\nTotal 158.00',
  '2 Chicken curry 9.50\n1 Naan 2.80\n3 Cola 1.50\nDelivery 2.00\nTotal 28.30',
  '2x Füllung 48,30\nBetäubung 9,20\nSumme 105,80',
  'Main d’œuvre 3 h 45,00 €\nPièces 62,00 €\nTotal HT 197,00 €\nTVA 10 % 19,70 €\nTotal TTC 216,70 €',
  '4 chairs at £35 each\n1 table £120\nDelivery £15\nTotal: £275',
  'Umzugswagen 89,00 €\n3 Helfer je 4 Stunden à 18 €\nKartons 40 Stück 1,50 €\nGesamt 365,00 €',
  'Gas 84.00\nWater 36.00\nInternet 30.00\nTotal 150.00',
  'Amount borrowed £5,000\nMonthly payment £105.30\nTotal amount payable £6,318.00',
  'January\nPiano 160.00\nBooks 20.00\nTotal 180.00\n\nFebruary\nPiano 120.00\nStrings 15.00\nTotal 135.00',
])('an honest bill is right: %s', (bill) => {
  expect(overchargeIn(bill)).toBeNull()
})

test('a long text takes little work', () => {
  // At 165 characters the long lines stay under the limit of 200, so they are searched for
  // amounts, not skipped.
  expectLittleWork(() => overchargeIn(`${'Room 1 000 '.repeat(15)}\nTotal 9\n`.repeat(2000)))
})
