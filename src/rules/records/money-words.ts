import { anyOf } from '#rules/phrases'

/** The words by which people tell of money that they get or pay. */

export const wordsFor = (latin: string, others: string): RegExp => new RegExp(`${anyOf(latin).source}|${others}`, 'i')

/** What money that comes in is called: it tells more than "income" does. */
const received = `income, salary, takings, paycheck, pay cheque, payslip, child benefit, einnahmen, tageseinnahmen, umsatz, gehalt, kindergeld, ingresos,
  recaudación, nómina, sueldo, revenus, salaire, chiffre d'affaires, incasso, incassi, stipendio, salário, faturamento, kassa, omzet, dagomzet, utarg`

export const kindsOfIncome: RegExp = anyOf(received, 'i')

/** The same, where nothing is told of it but that it is there. */
export const otherIncome: RegExp = wordsFor(
  'příjem, příjmy, tržba, výplata, zarobek',
  '收入|工资|营业额|流水|进账|収入|給料|売上|выручка|зарплат|доход|пенси[яю]|стипенди[яю]|매출|수입|월급',
)

/** What somebody does who gets it. */
export const earning: RegExp = wordsFor(
  `earned, earn, earnings, got paid, get paid, was paid, paid me, paid us, pays me, me pagó, me han pagado, me ha pagado, m'a payé, m'ont payé, ma payé, mont payé,
  mi ha pagato, mi hanno pagato, me pagou, me pagaram, incassati, guadagnati, verdient, verdiene, verdienst, eingenommen, gané, ganado, cobré, gagné, guadagnato,
  incassato, ganhei, verdiend, tjänade, tjänat, tjänt, vydělal, vydělala, výdělek, zarobione, zarobiony, zarobiłam, zarobiłem, zarobilam, zarobilem`,
  '赚|挣|稼[いぎ]|заработал|벌었',
)

const paid = 'paid, bezahlt, gezahlt, pagado, pagó, payé, pagato, pagou, betaald, betalat, betalade'
const paidInSigns = '付了|払った'

/** Who did it may be the user as well as whoever pays them. */
export const paying: RegExp = wordsFor(paid, paidInSigns)

export const spending: RegExp = wordsFor(
  `spent, spend, spending, spendings, expense, expenses, ausgabe, ausgegeben, ausgaben, ausgelegt, gasté, gastado, gasto, gastos, pagué,
  dépensé, dépenses, speso, spese, gastei, paguei, uitgegeven, uitgaven, wydałam, wydałem, wydatki, zapłaciłam, zapłaciłem, spenderat, utgifter, harcadım, ödedim, harcamalar, ${paid}`,
  `${paidInSigns}|` +
    '花了|花费|花費|支出|使った|потратил|지출|(?:얼마를? ?|원을? ?)(?:썼|냈)(?:어요?|다|습니다)?|결제했(?:어요?|다|습니다)?',
)

/** "Taxi 29" and "benzina 40" were paid, with or without a currency, and nobody counts taxis. */
export const alwaysPaid: RegExp = wordsFor(
  `taxi, cab, uber, petrol, fuel, diesel, groceries, parking, toll, haircut, rent, taxis, benzin, sprit, tanken, miete, parken, maut, friseur, einkauf, einkäufe,
  compra, compras, spesa, gasolina, alquiler, aparcamiento, peaje, peluquería, essence, loyer, péage, coiffeur, benzina, affitto, parcheggio, pedaggio, parrucchiere, aluguel, estacionamento`,
  '打车|油费|房租|택시비|기름값|주유비|주차비|월세',
)

/** Money that comes in, whatever is said beside it: "sold the bike, 80". */
export const comesIn: RegExp = wordsFor(
  `refund, reimbursed me, tip from, tips from, money from, wages from, payment from, paid back to me, tipped me, tipped us, inherited, in the till, revenue,
  verkauft, rückerstattung, erstattung, geld von, zahlung von, zahlungseingang, einnahme, geerbt, in der kasse, vendí, vendimos, reembolso, dinero de, en la caja, en caja,
  he cobrado, cobrados, vendu, remboursement, en caisse, encaissé, encaissés, venduto, rimborso, soldi da, pagamento da, entrata da, in cassa,
  vendi, dinheiro de, dinheiro da, dinheiro do, verkocht, sprzedałam, sprzedałem, sprzedalam, sprzedalem, sålt, sålde, solgte`,
  String.raw`(?<!\w)(?:sold(?! out)|got [^,;.!?]* tips?|(?<! de )recettes)(?!\w)|退款|卖[了掉]|返金|売った|売れた|入金|팔았|продал`,
)

/** Who gets the sum itself gets money: "got €20 back", and not "got a parcel, €20". */
export const getsSum: RegExp =
  /(?<!\p{L})(?:received|got|won|(?:gave|sent) (?:me|us)|(?:gab|gibt) (?:mir|uns)|recib(?:í|idos?)|me (?:dio|dieron|devolvió|devolvieron|han? (?:dado|devuelto))|reçus?|m'(?:a|ont) (?:donné|rendu|remboursé)|ricevut[oi]|mi ha(?:nno)? (?:dato|ridato|restituito)|receb(?:i|idos?)|me (?:deu|deram|devolveu)|otrzymał[ae]m|dostał[ae]m|fick|fikk|получил[аи]?)\s*$|收[到款]?\s*$/iu

/** "€400 von Holm bekommen" */
export const sumGot: RegExp =
  /^\s*(?:\p{L}+\s){0,3}(?:received|(?:zurück)?bekommen|erhalten|eingegangen|gekregen|ontvangen)(?!\p{L})|^\s*(?:받|もらった)/iu

/** "Lent Sam 20", "Sam owes me 20": it comes back, and is neither spent nor earned. */
export const owed: RegExp = wordsFor(
  `lent, loaned, borrowed, owe, owes, owed, verliehen, geliehen, ausgeliehen, leihe, lieh, schulde, schuldet, schulden, presté, prestado, me debe, me deben, le debo,
  prêté, emprunté, me doit, me doivent, je dois, prestato, prestati, mi deve, mi devono, gli devo, le devo, emprestei, emprestado, emprestou, me deve, me devem`,
  '借给|借了|欠我|欠他|欠她',
)

/** "Ben paid back 12", and not "I paid Ben back" */
export const paysBack: RegExp =
  /(?<!\p{L})(?!(?:i|we|and|then|just|also|eu|e|já|yo|y|je|et|io) )\p{L}+ (?:has |have |just )?(?:paid back|pagou de volta|devolveu|devolvió|ha restituito|ha ridato|a rendu|hat [^,;]{0,40}zurückgezahlt)(?!\p{L})/iu

/** "Plus 5 tip from me" */
export const ofUser: RegExp = wordsFor(
  'from me, from us, von mir, von uns, de mi parte, de ma part, da parte mia, da parte nostra',
  '我给的',
)

/** "The café took 418", "le café a fait 362" */
export const tookIn: RegExp =
  /(?<!\p{L}|it |ça |ca |m')(?:took|made|brought in|took in|found|finde|fand|a trouvé|j'ai trouvé|encontré|trovato|achei|a fait|ont fait|ha fatto|hizo|ha hecho|fez)(?:\s(?:in|about|over|nearly|almost|around|only|environ|quasi|casi|quase))?[\s€$£]*$/iu

/** Who keeps it gets it, unless it is said whom it goes to. */
export const eitherWay: RegExp = wordsFor(
  `wages, tips, pocket money, allowance, birthday money, christmas money, trinkgelder, taschengeld, lohn, propinas, paga semanal, pourboires, argent de poche,
  mance, paghetta, gorjetas, mesada, fooi, fooien, dricks, napiwek, napiwki, napiwków, my bonus, christmas bonus, weihnachtsgeld,
  urlaubsgeld, paga extra, aguinaldo, vakantiegeld, premia, premię, premii, bahşiş, kazanç, kazandım, maaş, maaşım`,
  '零花钱|小费|お小遣い',
)

export const givesAway: RegExp = wordsFor(
  'for, to, gave, give, given, left, für, an, gegeben, gebe, para, dado, dada, pour, aux, donné, per, ai, dato, data, dejé, dejado, laissé, lasciato, deixei, deixado, dagelassen',
  '给',
)

const tips = 'trinkgeld, propina, pourboire, mancia, gorjeta, spropitné, drikkepenge, bacșiș, bacsis, borravaló'

export const tip: RegExp = anyOf(tips, 'i')

export const anyTip: RegExp = anyOf(`${tips}, tip`, 'i')
