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

export const spending: RegExp = wordsFor(
  `spent, spend, spending, spendings, expense, expenses, paid, ausgabe, ausgegeben, ausgaben, bezahlt, gezahlt, ausgelegt, gasté, gastado, gasto, gastos, pagué, pagado,
  dépensé, dépenses, payé, speso, spese, pagato, gastei, paguei, uitgegeven, uitgaven, betaald, wydałam, wydałem, wydatki, zapłaciłam, zapłaciłem, spenderat, utgifter, betalat, betalade, harcadım, ödedim, harcamalar`,
  '花了|花费|花費|支出|使った|払った|потратил',
)

/** "Taxi 29" and "benzina 40" were paid, with or without a currency, and nobody counts taxis. */
export const alwaysPaid: RegExp = wordsFor(
  `taxi, cab, uber, petrol, fuel, diesel, groceries, parking, toll, haircut, rent, taxis, benzin, sprit, tanken, miete, parken, maut, friseur, einkauf, einkäufe,
  compra, compras, spesa, gasolina, alquiler, aparcamiento, peaje, peluquería, essence, loyer, péage, coiffeur, benzina, affitto, parcheggio, pedaggio, parrucchiere, aluguel, estacionamento`,
  '打车|油费|房租',
)

export interface Tongue {
  /** What tells by itself that the user got it. */
  got: string
  /** What goes either way, as a rent does, … */
  money: string
  /** … and has come in. */
  came: string
  /** Who pays the user, … */
  payer: string
  /** … where they have paid. */
  paid: string
}

/** Each word stands beside those of its own language: "da" is "here" in one, and "from" in another. */
export const tongues: Readonly<Record<string, Tongue>> = {
  en: {
    got: `received|refund(?:ed)?(?! an? )|reimbursed|tips? from|money from|(?:gave|gives|tipped|sent|transferred|refunded) (?:me|us)|paid back to me|wages from|inherited|came in(?! at)|
      in the till|payment from|revenue|sold(?! out)|got (?:an? |the |my )?(?:\\S?\\d\\S*|deposit|money|tenner|fiver)(?: \\S+)? (?:back|from|off)|got [^,;.!?]* tips?|won(?= \\S*\\d)|(?:someone|somebody) bought my|(?:from|off) (?:the |my |a )?(?:tenants?|lodgers?|customers?|clients?|buyers?)`,
    money:
      "(?:the |my )?(?:\\p{L}+'?s )?(?:rent|deposit|transfer|payment|invoice|che(?:que|ck)|money|wages?|pay|salary|bonus|refund|pension|benefits?|grant)",
    came: "(?:has |have |just )?(?:came (?:in|through)|come (?:in|through)|arrived|landed|cleared|hit my account|(?:got |been |was )settled|(?:is|are) in|in my account)|(?<='s )in(?= ?(?:\\d|[,;.!?]|$))",
    payer:
      'tenants?|lodgers?|renters?|(?:room|flat|unit) \\d+|customers?|clients?|guests?|pupils?|students?|buyers?|boss',
    paid: 'paid|settled|transferred|sent|gave',
  },
  de: {
    got: `erhalten|bekommen|gekriegt|zurückbekommen|\\p{L}*rückzahlung|(?:\\p{L}+)?(?:rück)?erstattung|erstattet|verkauft|geld von|(?:gab|gibt) mir|(?:mir|uns) (?:[^,;.!?]{1,30} )?(?:gegeben|überwiesen|bezahlt|gezahlt)|
      gewonnen|geerbt|in der kasse|einnahme|zahlungseingang|zahlung von|eingegangen`,
    money: '\\p{L}*(?:anzahlung|kaution|überweisung|geld|miete|honorar|gehalt|lohn|rente|gage|provision|prämie)',
    came: 'ist (?:\\S+ )?(?:da|drauf|gekommen|eingegangen|angekommen|eingetroffen)|(?:auf dem|aufs) konto|gekommen|drauf',
    payer:
      '(?:unter)?mieter(?:in)?|mitbewohner(?:in)?|kund(?:e|in|en)|gast|gäste|schüler(?:in)?|chef(?:in)?|käufer(?:in)?',
    paid: '(?:hat |haben )?(?:[^,;.!?]{1,30} )?(?:bezahlt|gezahlt|überwiesen|gegeben)|zahlte?',
  },
  es: {
    got: `recib(?:í|ido|idos|ida|idas)|me (?:ha |han |la |lo |las |los )*(?:devuelto|dado|ingresado|pagado|transferido|devolvi(?:ó|eron)|dio|dieron|ingres(?:ó|aron)|pag(?:ó|aron)|transfiri(?:ó|eron))|
      reembolso|vend(?:í|ido|imos)|dinero de|en la caja|ingreso|he cobrado|cobr(?:é|amos)|cobrado de|cobrados|en caja`,
    money: 'alquiler|transferencia|bizum|nómina|paga|pensión|señal|fianza|dinero|sueldo|anticipo',
    came: '(?:ha|han) (?:llegado|entrado)|llegó|entró|ingresad[oa]',
    payer: 'inquilin[oa]s?|client[ea]s?|alumn[oa]s?|jef[ea]|comprador(?:a)?|huésped(?:es)?',
    paid: '(?:ha |han )?(?:pagó|pagado|pagaron|transfirió|ingresó|dio)',
  },
  fr: {
    got: `reçue?s?|remboursés?|remboursement|vendue?s?|(?:m'a|m'ont|nous a|nous ont) (?:donné|rendu|viré|versé|payé|remboursé)|en caisse|encaissés?|(?:j'ai|on a) touché|la \\p{L}+ a versé|(?<!(?:livres?|cahier) de |pour (?:la|les|des|une) )recettes?`,
    money: 'loyer|virement|acompte|caution|paie|paye|argent|pension|chèque|salaire|prime|bourse',
    came: 'arrivée?|tombée?|rentrée?|versée?|est là',
    payer: 'locataires?|client(?:e|s|es)?|élèves?|patron(?:ne)?|acheteur|acheteuse',
    paid: "(?:a |ont |m'a |m'ont )?(?:payé|versé|viré|réglé|donné)",
  },
  it: {
    got: `ricevut[oiae]|rimborso|rimborsat[oi]|(?:mi ha|mi hanno|ci ha|ci hanno) (?:restituito|ridato|dato|pagato|accreditato|versato|bonificato)|vendut[oaie]|soldi da|vinto|in cassa|pagamento da|entrata da|accreditat[oaie]`,
    money: 'affitto|caparra|bonifico|acconto|soldi|pensione|paga|stipendio|cauzione|mancia',
    came: '(?:è |sono )?(?:arrivat[oaie]|entrat[oaie])',
    payer: 'inquilin[oa]|client[ei]|alunn[oa]|student(?:e|essa)|capo|ospit[ei]|acquirente',
    paid: '(?:ha |hanno )?(?:pagato|versato|dato|bonificato)',
  },
  pt: {
    got: `receb(?:i|ido|idos|ida|idas)|reembolso|vend(?:i|ido)|me (?:deu|deram|devolveu|devolveram|pagou|pagaram|transferiu|mandou)|dinheiro d[eao]`,
    money: 'aluguel|renda|pix|transferência|sinal|caução|dinheiro|pensão|depósito|salário|bolsa|pagamento',
    came: 'caiu|entrou|chegou|(?:já )?tá na conta|está na conta',
    payer: 'inquilin[oa]s?|clientes?|alun[oa]s?|patrão|patroa|comprador(?:a)?|hóspedes?',
    paid: 'pagou|pagaram|transferiu|depositou|mandou',
  },
  nl: {
    got: 'gekregen|ontvangen|gevangen|verkocht|teruggekregen|teruggestort|gestort gekregen',
    money: 'huur|salaris|loon|aanbetaling|borg|overboeking|tikkie|geld|pensioen|uitkering|bonus|vakantiegeld|fooi',
    came: '(?:is |zijn )?(?:binnen|gestort|binnengekomen|overgemaakt gekregen)|staat (?:erop|op de rekening)',
    payer: '(?:onder)?huurder(?:s)?|klant(?:en)?|leerling(?:en)?|baas|koper|gast(?:en)?',
    paid: '(?:heeft |hebben )?(?:[^,;.!?]{1,30} )?(?:betaald|overgemaakt|gestort)|betaalde',
  },
  pl: {
    got: 'sprzeda(?:łam|łem|lam|lem|n[eya]|ż)|otrzymał[ae]m|dostał[ae]m|dostalam|dostalem|zwrot podatku',
    money: 'czynsz|wypłata|wyplata|przelew|zaliczka|kaucja|emerytura|pensja|pieniądze|zwrot|premia|stypendium',
    came: 'przysz(?:edł|edl|ła|la|ły|ło)|wpłyn(?:ął|ęła|ęło|ęły)|dosz(?:edł|ła|ły|ło)|(?:jest|są) na koncie',
    payer: 'lokator(?:ka|zy)?|najemca|klient(?:ka|ki|ci)?|uczeń|uczennica|szef(?:owa)?|goście',
    paid: 'zapłaci(?:ł|ła|li)|przela(?:ł|ła|li)|wpłaci(?:ł|ła|li)',
  },
  sv: {
    got: 'sål(?:t|d|de)|fått av|fick(?= (?:tillbaka )?(?:\\p{L}+ )?\\d)|fick (?:[^,;.!?]{1,30} )(?:av|från)',
    money: 'hyra(?:n)?|lön(?:en)?|handpenning(?:en)?|swish|pengar(?:na)?|pension(?:en)?|dricks(?:en)?|bidrag(?:et)?',
    came: '(?:har )?kommit(?: in)?|kom(?: in)?|(?:är|finns) inne|på kontot',
    payer: 'inneboende(?:n)?|hyresgäst(?:en|er|erna)?|kund(?:en|er|erna)?|elev(?:en|er)?|chefen|köparen',
    paid: '(?:har )?(?:betalat|betalade|swishat|swishade)',
  },
  da: {
    got: 'sol(?:gt|gte)|fi(?:k|kk)(?= (?:tilba(?:g|k)e )?(?:\\p{L}+ )?\\d)|fi(?:k|kk) (?:[^,;.!?]{1,30} )(?:fra|af|av)|fått(?= \\d)|fået(?= \\d)',
    money:
      'husleje(?:n)?|leie(?:n|a)?|løn(?:nen|nen)?|lønn(?:a|en)?|depositum(?:met)?|penge(?:ne)?|pengene|pension(?:en)?|pensjon(?:en)?|su(?:en)?',
    came: '(?:er )?gået ind|(?:er |har )?komm?et(?: inn| ind)?|kom(?: inn| ind)?|på kontoen',
    payer: 'lejer(?:en)?|leietaker(?:en)?|kunde(?:n|r|rne)?|elev(?:en)?|chefen|sjefen',
    paid: '(?:har )?(?:betalte?|overfør(?:t|te)|mobilepay(?:et|ede)|vippse?t)',
  },
  fi: {
    got: 'my(?:in|imme|yty)|sain (?=\\d)|sain (?:[^,;.!?]{1,30} )?(?:takaisin|\\p{L}+lt[aä])|sain (?:\\p{L}+ )?palkan',
    money: 'palkka|vuokra|eläke|vakuus|takuu|etumaksu|rahat?|tuki|opintotuki|tippi[äa]?|juomarahat?',
    came: 'tuli|tulivat|saapui|on tilillä|maksettiin|sain',
    payer: 'vuokralai(?:nen|set)|asiakas|asiakkaat|oppilas|pomo|ostaja',
    paid: '(?:on )?(?:maksoi|maksanut|siirsi|siirtänyt)',
  },
  hu: {
    got: 'elad(?:tam|tuk)|kaptam|visszakaptam|kerestem',
    money:
      '(?:az? )?(?:ösztöndíj|fizetés(?:em)?|bér|lakbér|albérlet|nyugdíj|előleg|kaució|foglaló|utalás|pénz|borravaló)',
    came: 'megjött|megérkezett|beérkezett|bejött|itt van|a számlán',
    payer: '(?:al)?bérlő(?:m|k)?|ügyfél|vevő|tanítvány(?:om)?|diák|főnök(?:öm)?|vendég(?:ek)?',
    paid: '(?:ki|be|meg)?fizet(?:ett|te|tek)|(?:át)?utal(?:t|ta|tak)',
  },
  ro: {
    got: 'am (?:primit|încasat|incasat|vândut|vandut|câștigat|castigat)|(?:mi-a|mi-au) (?:dat|virat|plătit|platit|trimis|returnat)|din livrări|din livrari',
    money:
      'salariul?|chiri[ae]|pensi[ae]|avansul?|garanți[ae]|garantia|banii|bursa|alocați[ae]|alocatia|bacșiș(?:ul)?|bacsis(?:ul)?|bonusul?',
    came: 'a (?:intrat|venit|ajuns|sosit)|au (?:intrat|venit|ajuns)|(?:e|este|sunt) în cont|in cont',
    payer: 'chiriaș(?:ul|a|ii)?|chiriasul?|client(?:ul|a|ii)?|elev(?:ul|a)?|șeful|seful|cumpărătorul',
    paid: '(?:a|au|mi-a|mi-au) (?:plătit|platit|virat|dat|transferat|trimis)',
  },
  uk: {
    got: 'прода(?:в|ла|ли)|отрима(?:в|ла|ли)(?= (?:за|від|\\d))|(?:мені|нам) (?:\\p{L}+ )?(?:переказа(?:в|ла|ли)|скину(?:в|ла|ли)|поверну(?:в|ла|ли)|заплати(?:в|ла|ли)|да(?:в|ла|ли))|зароби(?:в|ла|ли)',
    money:
      'зарплат[аиу]|оренд[аиу]|аванс|переказ|гроші|пенсі[яїю]|застав[аиу]|передоплат[аиу]|стипенді[яїю]|премі[яїю]|чайові',
    came: 'прийш(?:ов|ла|ло|ли)|надійш(?:ов|ла|ло|ли)|отрима(?:в|ла|ли)|на карт(?:ці|ку)',
    payer: 'орендар(?:ка|і)?|квартирант(?:ка|и)?|клієнт(?:ка|и)?|учень|учениця|учні|покупець|замовни(?:к|ця)|начальник',
    paid: '(?:заплати|скину|переказа|відда|оплати)(?:в|ла|ли)',
  },
  hi: {
    got: '(?:ne|se) (?:[^,;.!?]{1,30} )?(?:de diy[ae]|bhej diy[ae]|diy[ae]|mil[ae]|mil gay[ei])|mil gay[aei]|bech (?:diy[aei]|di)|bik gay[aei]|wapas (?:aa gay[aei]|kiy[ae]|mil[aei])|kamay[ae]',
    money: 'fees?|salary|rent|kiraya|paise|paisa|payment|advance|deposit|refund|pension|tankhwah|bonus|tips?',
    came: '(?:aa|a) gay[aei]|aay[aei]|aagay[aei]|mil[aei]',
    payer: 'student|client|customer|tenant|kirayedar|boss',
    paid: 'ne (?:[^,;.!?]{1,30} )?diy[ae]',
  },
  cs: {
    got: 'prodal[aoi]?|dostal[ai]?|obdržel[ai]?|vrátil[ai]? mi|utržil[ai]?',
    money: 'nájem|výplata|záloha|převod|peníze|důchod|kauce|odměna|stipendium|přídavky',
    came: 'přiš(?:el|la|lo|ly|li)|dorazil[aoiy]?|(?:je|jsou) na účtu',
    payer:
      'nájemní(?:k|ce|ci)|podnájemní(?:k|ce)|klient(?:ka|i)?|zákazní(?:k|ce|ci)|žá(?:k|kyně|ci)|šéf(?:ová)?|hosté?',
    paid: '(?:mi )?(?:zaplatil|poslal|převedl)[ai]?',
  },
  tr: {
    got: 'sattım|sattık|satıldı|kazandı[mk]',
    money:
      'kira(?:yı|sı|lar)?|maaş(?:ı|ım|ımı)?|avans(?:ı)?|kapora(?:yı)?|havale|emekli maaşı|burs(?:u|um)?|bahşiş(?:i)?|ikramiye|para(?:sını|yı|sı)?',
    came: 'yattı|geldi|yatırdı|aldı[mk]|alındı|hesapta',
    payer: 'kiracı(?:lar)?|müşteri(?:ler)?|öğrenci(?:ler)?|patron|misafir(?:ler)?',
    paid: 'ödedi(?:ler)?|yatırdı(?:lar)?|verdi(?:ler)?|gönderdi(?:ler)?|attı(?:lar)?',
  },
  ru: {
    got: 'продал[аи]?|(?:мне|нам) (?:\\p{L}+ )?(?:перев(?:ёл|ел[аи]?)|скинул[аи]?|вернул[аи]?|заплатил[аи]?|отдал[аи]?|дал[аи]?)|(?:мама|папа|бабушка|муж|жена|сын|дочь) (?:перевела|перевёл|перевел|скинула?|дала?|вернула?)|получил[аи]?(?= (?:за|от|\\d))|выручил[аи]?|заработал[аи]?',
    money:
      'зарплат[аыу]|аренд[аыу]|аванс|перевод|деньги|пенси[яюи]|залог|предоплат[ау]|стипенди[яю]|преми[яю]|пособие|чаевые',
    came: 'приш(?:[её]л|ла|ло|ли)|поступил[аои]?|упал[аои]?|капнул[аои]?|получил[аи]?|на карте',
    payer:
      'квартирант(?:ы|ка|ка)?|арендатор(?:ы)?|жил(?:ец|ьцы)|клиент(?:ка|ы)?|учени(?:к|ца|ки)|покупатель|заказчик|начальник|гости',
    paid: '(?:заплатил|оплатил|скинул|отдал)[аи]?|перев(?:ёл|ел[аи]?)',
  },
  ja: {
    got: '返金|売った|売れた|売れて|入金|もらった|もらって|貰った|いただいた|頂いた|受け取った|儲かった|くれた',
    money: '家賃|敷金|振込|振り込み|バイト代|給料|ボーナス|年金|代金|謝礼|お金|報酬',
    came: '入った|入りました|入ってた|収入|届いた|振り込まれ',
    payer: '入居者|借主|お客さん|生徒|店子|客',
    paid: '払ってくれた|払った|振り込んだ',
  },
  ko: {
    got: '받았|받음|받아|팔았|팔림|팔렸|들어옴|들어왔|입금(?!하|해야)|입금했|주셨|환급',
    money: '월세|보증금|용돈|보너스',
    came: '들어와',
    payer: '세입자|손님|학생|고객',
    paid: '냈|보냈|줬',
  },
  zh: {
    got: '收到|收(?=\\s*[¥￥]?\\d|款|房租|租|学费|押金|定金|货款|钱|红包)|退款|到账|卖(?:了|掉|出)|[给转打]我(?:了|转|打)?',
    money: '房租|租金|押金|定金|工资|奖金|学费|货款|尾款|补贴|报销|退税|红包',
    came: '到了|到手|下来了|收了|退(?:了|回)|转来|打来|发了|发下来',
    payer: '租客|房客|客户|客人|学生|买家|顾客',
    paid: '付|给|转|交|打',
  },
}

/** "Got a fine, 70": who gets one of these pays it. */
export const bills: RegExp = wordsFor(
  `bill, bills, fine, invoice from, parking ticket, speeding ticket, rechnung, strafzettel, bußgeld, mahnung, factura, facture, multa, amende, contravention, fattura, bolletta,
  boleto, rekening, boete, aanslag, faktura, faktury, rachunek, mandat, räkning, räkningen, böter, regning, regningen, bøde, bot, účet, pokuta, pokutu, fatura, ceza, cezası`,
  '账单|罚单|罚款|請求書|罰金|청구서|고지서|벌금|сч[её]т|штраф|квитанци',
)

/** "Lent Sam 20", "Sam owes me 20": it comes back, and is neither spent nor earned. */
export const owed: RegExp = wordsFor(
  `lent, loaned, borrowed, owe, owes, owed, verliehen, geliehen, ausgeliehen, leihe, lieh, schulde, schuldet, schulden, presté, prestado, me debe, me deben, le debo,
  prêté, emprunté, me doit, me doivent, je dois, prestato, prestati, mi deve, mi devono, gli devo, le devo, emprestei, emprestado, emprestou, me deve, me devem`,
  '借给|借了|欠我|欠他|欠她',
)

/** "Ben paid back 12", and not "I paid Ben back" */
export const paysBack: RegExp =
  /(?<!\p{L})(?!(?:i|we|and|then|just|also|eu|e|já|yo|y|je|et|io) )\p{L}+ (?:has |have |just )?(?:paid back|pagou de volta|devolveu|devolvió|ha restituito|ha ridato|a rendu|hat [^,;]{0,40}zurückgezahlt)(?!\p{L})/iu

/** "The nanny's salary" is paid by the user. "Yesterday's wages" are their own, and a husband's go into the same purse. */
export const payOfOther: RegExp =
  /(?<!(?:day|night|morning|evening|week|fortnight|month|year|summer|winter|january|february|march|april|may|june|july|august|september|october|november|december|husband|hubby|wife|partner|boyfriend|girlfriend|fiancée?))['’]s (?:(?:weekly|monthly) )?(?:salary|wages|pocket money|allowance)(?!\p{L})/iu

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
