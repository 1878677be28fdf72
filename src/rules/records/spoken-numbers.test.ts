/*
 * Checks how numbers said in words become figures across several languages. The first table
 * compares whole sentences before and after, the second holds sentences that must come back
 * unchanged, and the third reads amounts with their units straight from the words. The last test
 * uses the variant with a lower threshold, where small numbers are converted too.
 */
import { expect, test } from 'vitest'
import { amountsIn } from '#rules/records/amounts'
import { allInFigures, inFigures } from '#rules/records/spoken-numbers'

// A whole number below 13 stays in words, so "ten eggs, twenty buns" changes only the twenty, but
// a decimal part is enough to convert a small one, as in "six point five". "Forty one thousand two
// hundred and six" is 41 times 1000, plus 206. "Quatre-vingt-dix-sept" grows from 4 to 80, 90 and
// 97.
test.each([
  ['weight eighty four point six kilos', 'weight 84.6 kilos'],
  ['ran twelve point five kilometres', 'ran 12.5 kilometres'],
  ['six point five', '6.5'],
  ['slept seven and a half hours', 'slept 7.5 hours'],
  ['twenty two and a half', '22.5'],
  ['a hundred and thirty over eighty', '130 over 80'],
  ['two hundred and sixty five pounds on the boiler', '265 pounds on the boiler'],
  ['it was fourteen degrees', 'it was 14 degrees'],
  ['the meter says forty one thousand two hundred and six write that down', 'the meter says 41206 write that down'],
  ['eine Heizung für hundertsiebenundachtzig Euro', 'eine Heizung für 187 Euro'],
  ['einundvierzigtausendzweihundertsechs', '41206'],
  ['viereinhalb Stunden für hundertfuffzig', '4.5 Stunden für 150'],
  ['elfhundert hab ich schon', '1100 hab ich schon'],
  ['vierundachtzig Komma sechs Kilo', '84.6 Kilo'],
  ['hundertachtundzwanzig zu achtzig', '128 zu 80'],
  ['gasté ciento ochenta y siete euros', 'gasté 187 euros'],
  ['doscientos treinta y tres', '233'],
  ['quatre-vingt-dix-sept euros', '97 euros'],
  ['quatre-vingts euros', '80 euros'],
  ['soixante-douze kilos', '72 kilos'],
  ['centottantasette euro', '187 euro'],
  ['cento e oitenta e sete reais', '187 reais'],
  ['twenty-four eggs and thirteen lemons', '24 eggs and 13 lemons'],
  ['ten eggs, twenty buns', 'ten eggs, 20 buns'],
  ['午饭花了二十五块', '午饭花了25块'],
  ['打车两百三十元', '打车230元'],
  ['ランチ千円', 'ランチ1000円'],
  ['家賃は六万二千円', '家賃は62000円'],
  ['跑了十五公里', '跑了15公里'],
  ['Latte fifteen, 午饭二十五块', 'Latte 15, 午饭25块'],
])('“%s” is %s', (said, told) => {
  expect(inFigures(said)).toBe(told)
})

// "Once" is also the Spanish eleven, which is below the threshold, and "cent" on its own is never
// taken as a number. "三五块" means three to five, and "八百屋" has no counted unit after it.
test.each([
  'call me once, at six, or one of the two',
  'remind me at seven to ring Ann',
  'die Katze ist sechs, und einer von uns bleibt',
  'un café y dos tortillas para Ana',
  'the point is that one of them is late',
  'a cent for your thoughts',
  'elf Eier und acht Brötchen',
  '八百屋で500円',
  '千万别忘了，十分重要',
  '三五块',
  '5万3千円',
  '十点半，第二十五步',
])('“%s” stays', (text) => {
  expect(inFigures(text)).toBe(text)
})

// A trailing number or half joins the amount only if it belongs to it: 128 euro and "fuffzig" make
// 128.5, but the 50 in "12 euro 50 km" counts kilometres.
test.each([
  ['hundertachtundzwanzig euro fuffzig für Rohre', 128.5, 'EUR', 'hundertachtundzwanzig euro fuffzig'],
  ['spent thirty two pounds fifty at Morrisons', 32.5, 'GBP', 'thirty two pounds fifty'],
  ['leg davon zweihundert weg', 200, '', 'zweihundert'],
  ['12 euro 50 für Brot', 12.5, 'EUR', '12 euro 50'],
  ['slept seven and a half hours', 7.5, 'h', 'seven and a half hours'],
  ['ran 5 and a half miles', 5.5, 'mi', '5 and a half miles'],
  ["j'ai dormi sept heures et demie", 7.5, 'h', 'sept heures et demie'],
  ['dos kilos y medio de patatas', 2.5, 'kg', 'dos kilos y medio'],
  ['2 kg y media docena de huevos', 2, 'kg', '2 kg'],
  ['睡了七个半小时', 7.5, 'h', '七个半小时'],
  ['2時間半歩いた', 2.5, 'h', '2時間半'],
  ['咖啡三块半', 3.5, 'CNY', '三块半'],
  ['杂志三块半价', 3, 'CNY', '三块'],
  ['12 euro 50 km weit', 12, 'EUR', '12 euro'],
])('“%s” counts %d %s', (text, value, unit, said) => {
  const [amount] = amountsIn(text, true)
  expect(amount).toMatchObject({ value, unit })
  // The places must point into the text as it was said, not into a copy with figures.
  expect(text.slice(amount!.start, amount!.end)).toBe(said)
})

test('of a price, the small numbers are told in figures as well', () => {
  // Five and twenty stay two numbers, since a smaller one may come before a ten only when "und"
  // links them within one word.
  expect(allInFigures('der Bäcker war fünf zwanzig')).toBe('der Bäcker war 5 20')
})
