import { listed } from '#rules/phrases'
import { withoutAccents } from '#rules/text'

/** On a phone many leave the accents out. */
const set = (words: string) =>
  new Set(listed(words.replace(/\s+/g, ' ')).flatMap((word) => [word, withoutAccents(word)]))

/** What a question about the weather, the time or a price consists of beside the place or name that it is about. */
export const fillers: ReadonlySet<string> = set(
  `what, what's, whats, which, how, how's, who, when, where, will, would, is, it, it's, are, be, going, to, there, do, does, did, i, we, need, a, an,
  have, has, show, me, tell, give, please, check, can, could, you, much, many, now, right, currently, current, today, today's, tonight,
  tomorrow, tomorrow's, morning, afternoon, evening, night, weekend, week, month, this, next, coming, days, day, hour, hours, hourly,
  later, on, monday, tuesday, wednesday, thursday, friday, saturday, sunday, around, during, over, with, about, my, get, take, bring,
  here, outside, like, look, looking, like?, any, some, still, soon, ok, hey, hi, vexora, and?, see, get, expected, chance, possible, also,
  was, wie, wird, ist, es, gibt, das, der, die, dem, ein, eine, einen, heute, morgen, übermorgen, früh, abend, nacht, nachmittag, vormittag, mittag,
  wochenende, woche, diese, dieser, dieses, nächste, nächsten, kommende, tage, tagen, jetzt, gerade, aktuell, aktuelle, aktueller, am,
  montag, dienstag, mittwoch, donnerstag, freitag, samstag, sonntag, ich, brauch, brauche, brauchen, bitte, mal, sag, mir, zeig, hier, draußen, denn, so,
  werden, soll, wann, wo, noch, bald, mit, im, um, sieht, aus, kommt, wir, man, eigentlich, gleich, stündlich, hallo, steht, stehen, hoch, viel,
  kostet, kosten, wieviel, viele, wert,
  qué, que, cómo, como, cuál, cual, es, está, esta, estará, hace, hará, hacer, va, a?, hoy, mañana, ahora, noche, tarde, fin, semana, próxima, próximos,
  días, lunes, martes, miércoles, jueves, viernes, sábado, domingo, necesito, un, una, por, favor, aquí, mi, hay, habrá, hora, horas, son, el,
  dime, actual, pasado, cuánto, cuanto, cuesta, vale, cuántos, cuántas, tal, anda, fuera,
  quel, quelle, quels, fait-il, fait, fera, fera-t-il, est, est-ce, est-il, qu'il, il, va-t-il, aujourd'hui, demain, maintenant, ce, cette, soir, matin,
  après-midi, nuit, semaine, week-end, prochain, lundi, mardi, mercredi, jeudi, vendredi, samedi, dimanche, ici, j'ai, besoin, d'un, fait-on,
  faire, combien, coûte, vaut, heure, heures, s'il, vous, plaît, quoi, là,
  che, com'è, sarà, fa, farà, oggi, domani, adesso, ora, ore, sera, mattina, notte, settimana, lunedì, martedì, mercoledì, giovedì, venerdì,
  sabato, domenica, qui, quanto, costa, sono, qual, è,
  vai, está?, hoje, amanhã, agora, noite, manhã, tarde?, semana?, segunda, terça, quarta, quinta, sexta, aqui, horas?, fazer, tempo?,
  th, nd, rd, after, afterwards, following, wind, windy, sun, sunshine, low, high, minimum, maximum, min, max, celsius, fahrenheit, degrees, danach, darauf, drauf, abends, nachts, morgens,
  mittags, tag, folgenden, sonne, windig, sonnenschein, grad, luego, después, siguiente, viene, día, viento, sol, grados, vent, soleil, lendemain,
  then, dann, home, town, area, better, worse, este, casa, zuhause, daheim, euch, dir, besser, schlechter, mucho, mucha, hoe, wat, het, een, vandaag, vandaag?, vanavond, nu, wordt, laat, of?, weekend?`.replaceAll(
    '?',
    '',
  ),
)

export const placeWords: ReadonlySet<string> = set(
  'in, at, for, near, auf, für, bei, nach, en, para, à, au, aux, a, ad, em, no, na, nel, nella, te, naar, von, of, de, du, des, di, do, da, del',
)

/** May begin a name, as in "Los Angeles" and "The Hague". */
export const articles: ReadonlySet<string> = set('los, las, la, le, les, el, den, the, il, lo, san, sankt, st, bad, al')

/** May stand inside a name, as in "Frankfurt am Main" and "Rio de Janeiro". */
export const links: ReadonlySet<string> = set(
  'am, an, der, de, del, do, da, di, of, upon, on, la, las, los, le, el, im, ob, den, sur',
)

export const ands: ReadonlySet<string> = set('and, or, und, oder, y, o, et, ou, e, en, &, sowie')

/** How coins are called, with the names by which CoinGecko knows them. */
export const coins: Readonly<Record<string, string>> = {
  ...{ btc: 'bitcoin', eth: 'ethereum', sol: 'solana', doge: 'dogecoin', xrp: 'ripple', bnb: 'binancecoin' },
  ada: 'cardano',
}

/** What people call money, from the surest to the vaguest. */
export const money: readonly (readonly [code: string, names: string])[] = [
  [
    'CAD',
    'cad, canadian dollar, canadian dollars, kanadischer dollar, kanadische dollar, dólar canadiense, dólares canadienses',
  ],
  ['AUD', 'aud, australian dollar, australian dollars, australische dollar, dólar australiano, dólares australianos'],
  [
    'USD',
    'usd, us dollar, us dollars, us-dollar, dollar, dollars, dólar, dólares, dolar, dolares, dollaro, dollari, $, 美元, 美金, ドル, доллар, доллара, долларов',
  ],
  ['EUR', 'eur, euro, euros, €, 欧元, 歐元, ユーロ, евро'],
  [
    'GBP',
    'gbp, british pound, british pounds, pound sterling, pounds sterling, pound, pounds, pfund, libra, libras, libra esterlina, livre sterling, livres sterling, sterline, £, 英镑, ポンド',
  ],
  [
    'CHF',
    'chf, swiss franc, swiss francs, schweizer franken, franken, francs suisses, franc suisse, franco suizo, francos suizos, 瑞士法郎',
  ],
  ['JPY', 'jpy, yen, yenes, 日元, 円'],
  ['CNY', 'cny, rmb, yuan, renminbi, 人民币'],
  ['INR', 'inr, indian rupee, indian rupees, rupee, rupees, rupien, rupias, ₹'],
  ['MXN', 'mxn, mexican peso, mexican pesos, mexikanische pesos, peso mexicano, pesos mexicanos, pesos'],
  ['BRL', 'brl, reais, brazilian real, brasilianische real'],
  ['PLN', 'pln, zloty, złoty, zlotys, złotych'],
  ['CZK', 'czk, czech crowns, tschechische kronen, kč'],
  ['HUF', 'huf, forint, forints'],
  ['SEK', 'sek, swedish krona, swedish kronor, schwedische kronen'],
  ['NOK', 'nok, norwegian krone, norwegian kroner, norwegische kronen'],
  ['DKK', 'dkk, danish krone, danish kroner, dänische kronen'],
  ['TRY', 'try lira, turkish lira, türkische lira, lira turca, liras turcas'],
  ['KRW', 'krw, korean won, südkoreanische won'],
  ['ZAR', 'zar, rand'],
  ['KES', 'kes, kenyan shilling, kenyan shillings, kenia-schilling'],
]

/** What has no company behind it, by the symbol of its chart, with what the numbers there mean. */
export const markets: readonly (readonly [symbol: string, says: string, names: string])[] = [
  ['^GSPC', 'the S&P 500, in points', 's&p 500, s&p500, s&p, sp500, 标普500, 标普'],
  ['^DJI', 'the Dow Jones, in points', 'dow jones, dow jones index, 道琼斯, 道指'],
  ['^IXIC', 'the Nasdaq, in points', 'nasdaq, nasdaq composite, 纳斯达克, 纳指'],
  ['^GDAXI', 'the DAX, in points', 'dax'],
  ['^ATX', 'the ATX, in points', 'atx'],
  ['^FTSE', 'the FTSE 100, in points', 'ftse, ftse 100'],
  ['^IBEX', 'the IBEX 35, in points', 'ibex, ibex 35'],
  ['^STOXX50E', 'the Euro Stoxx 50, in points', 'euro stoxx, euro stoxx 50, eurostoxx'],
  ['^N225', 'the Nikkei 225, in points', 'nikkei, nikkei 225, 日经, 日経平均'],
  ['^HSI', 'the Hang Seng, in points', 'hang seng, 恒生指数, 恒指'],
  [
    'GC=F',
    'gold, for an ounce',
    "gold price, price of gold, goldpreis, precio del oro, prix de l'or, prezzo dell'oro, gold kurs, 金价, 黄金价格",
  ],
  ['SI=F', 'silver, for an ounce', 'silver price, price of silver, silberpreis, precio de la plata, 银价, 白银价格'],
  [
    'BZ=F',
    'Brent oil, for a barrel',
    'oil price, oil prices, price of oil, ölpreis, ölpreise, precio del petróleo, prix du pétrole, 国际油价, 原油价格',
  ],
]

/** "Gold" for "GC=F"; a share keeps its own. */
export function marketName(symbol: string): string {
  return markets.find(([known]) => known === symbol)?.[1].split(',')[0] ?? symbol
}

/** What the web is searched for in its place: the price of Tesla alone would be that of a car. */
export function priceInWords(asked: string): string {
  const name = marketName(asked)
  return name === asked ? `${asked} share price` : `${name} price`
}
