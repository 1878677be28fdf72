/** What people call money, from the surest to the vaguest. */
export const money: readonly (readonly [code: string, names: string])[] = [
  [
    'CAD',
    'cad, canadian dollar, canadian dollars, kanadischer dollar, kanadische dollar, dólar canadiense, dólares canadienses',
  ],
  ['AUD', 'aud, australian dollar, australian dollars, australische dollar, dólar australiano, dólares australianos'],
  [
    'USD',
    'usd, us$, us dollar, us dollars, us-dollar, bucks, dollar, dollars, dólar, dólares, dolar, dolares, dollaro, dollari, $, 美元, 美金, ドル, доллар, доллара, долларов',
  ],
  [
    'EUR',
    'eur, euro, euros, €, 欧元, 歐元, ユーロ, евро, euroa, euron, eura, eurá, eurot, euró, evrov, eurų, ευρώ, avro',
  ],
  [
    'GBP',
    'gbp, british pound, british pounds, pound sterling, pounds sterling, pound, pounds, quid, pfund, libra, libras, libra esterlina, livre sterling, livres sterling, livres, sterline, £, 英镑, ポンド',
  ],
  [
    'CHF',
    'chf, swiss franc, swiss francs, schweizer franken, franken, francs suisses, franc suisse, franco suizo, francos suizos, 瑞士法郎',
  ],
  ['JPY', 'jpy, yen, yenes, 日元, 円'],
  ['CNY', 'cny, rmb, yuan, renminbi, 人民币'],
  ['INR', 'inr, indian rupee, indian rupees, rupee, rupees, rupien, rupias, ₹'],
  ['MXN', 'mxn, mexican peso, mexican pesos, mexikanische pesos, peso mexicano, pesos mexicanos, pesos'],
  ['BRL', 'brl, r$, reais, brazilian real, brasilianische real'],
  ['PLN', 'pln, zł, zloty, złoty, zlotys, złotych'],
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
