/*
 * Checks how the language of a text is told, first from single messages and then within a chat.
 * The chat tests build lists of messages, oldest first, and ask `latestTongue` about the last one;
 * a message that could belong to several languages takes its language from those before it.
 * `tellingOf` is held to the same result by handing what it returns to `tongueOf`, and
 * `tongueBefore` asks what was spoken ahead of an answer. Many short words exist in several
 * languages, so a change made for one row can easily upset rows of another language.
 */
import { expect, test } from 'vitest'
import {
  asksForLanguage,
  detectSourceLang76,
  langName76,
  latestTongue,
  sameLanguage76,
  tellingOf,
  tongueBefore,
  tongueOf,
} from '#rules/language/languages'

// The result is not always a language: "latin" says no more than that the letters are Latin ones.
// "Hello" stays there while "the cat" is told as English, and the long French sentence shows that
// length alone makes nothing English. Two kana at the end of an English sentence are enough for
// "ja". A text without letters gives an empty string, so callers must be ready for that.
test.each([
  ['The word for cat is ねこ', 'ja'],
  ['漢字', 'zh'],
  ['고양이', 'ko'],
  ['Привет, the world', 'ru'],
  ['Hello', 'latin'],
  ['the cat', 'en'],
  ['Une longue phrase qui ne parle que de mes chats', 'latin'],
  ['A sentence of some length about cats and dogs', 'en'],
  ['12 + 3 = 15 …', ''],
])('"%s" is written in "%s"', (text, language) => {
  expect(detectSourceLang76(text)).toBe(language)
})

// True means that there is nothing to translate. That holds for a text without letters, for a
// target that differs only by its region, as "ru-RU" does from "ru", and for "the cat" without a
// target. False does not prove that the languages differ: "Le chat dort" is French already and
// still gets false for "fr".
test.each([
  ['12 + 3', 'fr', true],
  ['Привет', 'ru-RU', true],
  ['the cat', undefined, true],
  ['the cat', 'fr', false],
  ['Le chat dort', 'fr', false],
])('"%s" needs no translation into %s: %s', (text, target, isSame) => {
  expect(sameLanguage76(text, target)).toBe(isSame)
})

test('languages have names', () => {
  // The region is dropped and capitals do not matter. An unknown code stands for itself, and an
  // empty one gives words that fit into a sentence. `map` also hands over the index and the whole
  // list, so an optional second parameter of `langName76` would be filled by them here.
  expect(['pt-BR', 'EN', 'xx', ''].map(langName76)).toEqual(['Portuguese', 'English', 'xx', 'that language'])
})

// Naming a language is not enough. "And in German?" asks for one, but in "Restaurants in German
// towns" the word describes something else, and "in Germany" or "en Japón" is a place. Orders to
// send something count as well as short questions that follow up on an earlier one.
test.each([
  ['And in German?', true],
  ['Und auf Spanisch?', true],
  ['¿Y en inglés?', true],
  ['那英语呢？', true],
  ['And in Germany?', false],
  ['Restaurants in German towns', false],
  ['mándaselo a Yuki en japonés', true],
  ['Schick ihm das auf Japanisch', true],
  ['Envoie-le en polonais', true],
  ['Vive en Japón', false],
])('"%s" asks for a language: %s', (text, asks) => expect(asksForLanguage(text)).toBe(asks))

// Each text stands alone here, with no chat to lean on. "en" is also what comes out when nothing
// else is told: "18:30", "heise.es/de", "Ringe kaufen" and a whole Finnish sentence get it, so it
// does not prove that a text is English. Several rows differ by little: "Was liest Tom?" is
// German, "Was lunch late?" English. A Chinese name inside an English, French or German request
// leaves that language standing, while "OK 谢谢" or an English sentence followed by a Chinese
// request is Chinese.
test.each([
  ['Remind me tomorrow at 9 to call Mum', 'en'],
  ['Reserve lane 4', 'en'],
  ['Butter chicken', 'en'],
  ['Tire pressure 32', 'en'],
  ['Reserve uma mesa', 'pt'],
  ['minuteur 10 min', 'fr'],
  ['sveglia 6:30', 'it'],
  ['pressione 135 su 85', 'it'],
  ['liste valise : maillot, crème solaire, livre', 'fr'],
  ['crème brûlée: eggs, sugar', 'en'],
  ['pasos 8000', 'es'],
  ['8000 schritte', 'de'],
  ['temporizador 10 min', 'es'],
  ['Note : Karim du service achats, poste 214', 'fr'],
  ['Magst du Pizza?', 'de'],
  ['Erinnere mich morgen um 9 an Mama', 'de'],
  ['Lösch sie wieder', 'de'],
  ['todo: pay rent, call landlord', 'en'],
  ['its 4417 actually, lo apunté mal. cámbialo', 'es'],
  ['quítala', 'es'],
  ['38.4 a las 7, le di tylenol', 'es'],
  ['disegnami un gatto astronauta', 'it'],
  ['Ordina una Diavola da Vesuvio', 'it'],
  ['mostra minhas notas', 'pt'],
  ['qr code fürs gäste wlan, heißt Sonne', 'de'],
  ['lo sai?', 'it'],
  ["rimetti com'era prima", 'it'],
  ["quand'è il prossimo treno", 'it'],
  ['non lo so', 'it'],
  ['Quanto tá a diária da toalha redonda?', 'pt'],
  ['Até quando vai a garantia da lavadora?', 'pt'],
  ['Foglald le a böllért január 2-ára', 'hu'],
  ['Wo ist das Café Señor López?', 'de'],
  ['http://kino.example 별의 바다 토요일 저녁 7시 20분 C4 좌석 예매해줘', 'ko'],
  ['Wie schreibt man 별의 바다?', 'de'],
  ['Was kostet das?', 'de'],
  ['was is heut alles', 'de'],
  ['Was will Anna?', 'de'],
  ['Was mag Tom?', 'de'],
  ['Was liest Tom?', 'de'],
  ['Was that Tom?', 'en'],
  ['Was lunch late?', 'en'],
  ['note son numéro', 'fr'],
  ['Was macht Tom?', 'de'],
  ['Was Will late?', 'en'],
  ['Will Anna come?', 'en'],
  ['Il pennello costava 40 euro, correggi', 'it'],
  ['Pincéis custam 40, corrige por favor', 'pt'],
  ['Los pinceles cuestan 40, por favor', 'es'],
  ['L’électricité de mars était de 95 €', 'fr'],
  ['Bau mir eine To-do-Liste', 'de'],
  ['That was all.', 'en'],
  ['Yesterday was great', 'en'],
  ['Recuérdame mañana a las 9 llamar a mamá', 'es'],
  ["Rappelle-moi demain à 9 h d'appeler maman", 'fr'],
  ['明天九点提醒我打电话', 'zh'],
  ['Reserve luggage storage for two bags at 七条茶房 on 12 January at 10:00', 'en'],
  ['Remind me to call 王先生', 'en'],
  ['Réserve une table pour deux au 北京饭店', 'fr'],
  ['Such mir ein Hotel in 京都', 'de'],
  ...[
    'iPhone 15 的价格',
    'how are you 怎么回答',
    'the cat is on the table 翻译成中文',
    'OK 谢谢',
    'Python 教程',
    '明天 remind me to call',
  ].map((text): [string, string] => [text, 'zh']),
  // Of these words, Romanian, Danish and German have their own.
  ...[
    'draw a cat',
    'a cat face',
    'ai face swap',
    'mind map for physics',
    'ham and eggs',
    'gym 10 am',
    'set alarm 7',
    'set timer 5',
  ].map((text): [string, string] => [text, 'en']),
  ['Hvornår kommer bussen?', 'da'],
  ['Når kommer bussen?', 'no'],
  ['När kommer bussen?', 'sv'],
  ['Kam se platí nájem?', 'cs'],
  ['an hour earlier', 'en'],
  ['Save this as a goal: run 5 km', 'en'],
  ['No, 8 hours', 'en'],
  ['Morgen Mark anrufen', 'de'],
  ['18:30', 'en'],
  ['Öffne shop.example', 'de'],
  ['Verbinde GitHub', 'de'],
  ['Abre shop.example', 'es'],
  ['Abre o site', 'pt'],
  ['Explica-me as cores para a Inês', 'pt'],
  ['Am alergat 5 km azi', 'ro'],
  ['Fac sport la 8', 'ro'],
  ['Sain palkan', 'fi'],
  ['Ouvre shop.example', 'fr'],
  ['Apri shop.example', 'it'],
  ['Open shop.example', 'en'],
  ['Ricordami domani di chiamare la mamma', 'it'],
  ['Me lembra amanhã de ligar para a minha mãe', 'pt'],
  ['Herinner me morgen aan de tandarts', 'nl'],
  ['Avboka hemresan den 15 april med färjan', 'sv'],
  ['Boek een tafel op 3 april', 'nl'],
  ['en gisteren 5', 'nl'],
  ['me he tomado dos cervezas', 'es'],
  ['una app q compara menús del día cerca de la uni', 'es'],
  ['una app que cerca els menús del dia a prop de la uni', 'ca'],
  ['Hotel den 3. April frei', 'de'],
  ['Combien font 12 % de 340 ?', 'fr'],
  ['Explique la photosynthèse', 'fr'],
  ['Scrivi una mail a Anna', 'it'],
  ['Dammi tre idee', 'it'],
  ['Receita de bolo', 'pt'],
  ['Marca uma consulta na sexta', 'pt'],
  ['pizza na sexta', 'pt'],
  ['compra dos entradas en kinoteka.example', 'es'],
  ['kauf zwei Karten', 'de'],
  ['¿Quién ganó ayer?', 'es'],
  ['Danke', 'de'],
  ['Weather in Los Angeles', 'en'],
  ['run ls -la', 'en'],
  ['npm init -y', 'en'],
  ['heise.es/de', 'en'],
  ...['Ring Anna at 5', 'Be brief', 'Listen for the bell', '12 volt adapter', 'Finn anrufen', 'Ringe kaufen'].map(
    (text): [string, string] => [text, 'en'],
  ),
  ['kinoeck.exampleで土曜日の席を予約して', 'ja'],
  ['kinoeck.example에서 예약해 줘', 'ko'],
  ["Mia's swimming lesson", 'en'],
  ["C'è la mia amica", 'it'],
  // A size is no French article.
  ['Vaihda liittymäni Revontuli L:ään, ilman lisäpalveluja', 'en'],
  ["Qu'est-ce que l eau coûte", 'fr'],
  // “Les” are lessons there.
  ['daftarkan aku satu les catur di Malang, Budi Santoso', 'id'],
  ['Buổi khám là ngày 12 tháng 11 lúc 10:30.', 'vi'],
  // “Là” is French as well.
  ['là-bas', 'fr'],
  ['note : allergique aux noix', 'fr'],
  ['Bunu takip et', 'tr'],
  // Nor is that an afternoon in Indonesia.
  ['log sore throat', 'en'],
  // An Irish name has no Italian “o” in it.
  ["O'Briens in Esposende", 'en'],
])('"%s" is answered in %s', (text, code) => expect(tongueOf(text)).toBe(code))

/** Whoever is asked something in one of these has never written in it. */
const ownSentences = ['de', 'es', 'fr', 'it', 'pt', 'zh']

// The exact code is not checked, only that it is none of `ownSentences`. English passes, and so
// does the language's own code, such as "cs" for Czech. What fails is a near relative: Catalan
// taken for Spanish, or Romanian for Italian. Adding a code to `ownSentences` makes this stricter
// for every row at once. The name in the first column serves the title alone.
test.each<[string, string[]]>([
  [
    'Czech',
    [
      'Jaké je počasí v Praze?',
      'Otevři seznam.cz a najdi vlak do Brna',
      'Připomeň mi zítra v 9 zavolat mámě',
      'Kolik stojí lístek na koncert?',
      'Přidej mléko na nákupní seznam',
      'Napiš e-mail Janě, že přijdu později',
      'Kdy otevírá muzeum?',
      'Díky, to je všechno',
      'Rezervuj stůl pro dva na sobotu',
      'Co je to fotosyntéza?',
    ],
  ],
  [
    'Polish',
    [
      'Jaka jest pogoda w Krakowie?',
      'Otwórz allegro.pl i znajdź czerwoną lampę',
      'Przypomnij mi jutro o 9 zadzwonić do mamy',
      'Ile kosztuje bilet na koncert?',
      'Dodaj mleko do listy zakupów',
      'Napisz do Ani, że się spóźnię',
      'Kiedy otwierają muzeum?',
      'Dzięki, to wszystko',
      'Zarezerwuj stolik dla dwóch osób na sobotę',
      'Co to jest fotosynteza?',
      'kup bilet na koncert na koncerty.example',
      'bilet na mecz',
      'zamów dwie pizze na pizzeria.example',
      'zamow obiad na 19',
    ],
  ],
  [
    'Slovak',
    [
      'Aké je počasie v Bratislave?',
      'Otvor stránku a nájdi vlak do Košíc',
      'Pripomeň mi zajtra o 9 zavolať mame',
      'Koľko stojí lístok na koncert?',
      'Pridaj mlieko na nákupný zoznam',
      'Napíš Jane, že prídem neskôr',
      'Kedy otvára múzeum?',
      'Ďakujem, to je všetko',
      'Rezervuj stôl pre dvoch na sobotu',
      'Čo je to fotosyntéza?',
    ],
  ],
  [
    'Dutch',
    [
      'Wat is het weer in Utrecht?',
      'Open bol.com en zoek een rode lamp',
      'Herinner me morgen om 9 aan mama bellen',
      'Hoeveel kost een kaartje voor het concert?',
      'Zet melk op de boodschappenlijst',
      'Schrijf Anna dat ik later kom',
      'Hoe laat gaat het museum open?',
      'Bedankt, dat was alles',
      'Reserveer een tafel voor twee op zaterdag',
      'Wat kost de lamp?',
    ],
  ],
  [
    'Turkish',
    [
      "İstanbul'da hava nasıl?",
      'Siteyi aç ve kırmızı lambayı bul',
      'Yarın 9’da annemi aramamı hatırlat',
      'Konser bileti ne kadar?',
      'Alışveriş listesine süt ekle',
      'Ayşe’ye geç kalacağımı yaz',
      'Müze saat kaçta açılıyor?',
      'Teşekkürler, hepsi bu',
      'Cumartesi için iki kişilik masa ayırt',
      'Fotosentez nedir?',
    ],
  ],
  [
    'Romanian',
    [
      'Cum e vremea în București?',
      'Deschide emag.ro și caută o lampă roșie',
      'Amintește-mi mâine la 9 să o sun pe mama',
      'Cât costă un bilet la concert?',
      'Adaugă lapte pe lista de cumpărături',
      'Scrie-i Anei că întârzii',
      'Când se deschide muzeul?',
      'Mulțumesc, asta e tot',
      'Rezervă o masă pentru două persoane sâmbătă',
      'Ce este fotosinteza?',
    ],
  ],
  [
    'Catalan',
    [
      'Quin temps fa a Girona?',
      'Obre el web i busca un llum vermell',
      "Recorda'm demà a les 9 de trucar a la mare",
      'Quant costa una entrada per al concert?',
      'Afegeix llet a la llista de la compra',
      "Escriu a l'Anna que arribaré tard",
      'A quina hora obre el museu?',
      'Gràcies, això és tot',
      'Reserva una taula per a dos dissabte',
      'Què és la fotosíntesi?',
    ],
  ],
  [
    'Swedish',
    [
      'Hur är vädret i Malmö?',
      'Öppna sidan och hitta en röd lampa',
      'Påminn mig imorgon klockan 9 om att ringa mamma',
      'Vad kostar en biljett till konserten?',
      'Lägg till mjölk på inköpslistan',
      'Skriv till Anna att jag kommer sent',
      'När öppnar museet?',
      'Tack, det var allt',
      'Boka ett bord för två på lördag',
      'Vad är fotosyntes?',
    ],
  ],
  [
    'Danish',
    [
      'Hvordan bliver vejret i Aarhus?',
      'Åbn siden, og find en rød lampe',
      'Husk mig på at ringe til mor i morgen klokken 9',
      'Hvad koster en billet til koncerten?',
      'Sæt mælk på indkøbslisten',
      'Er kinoeck.example en sikker side?',
      'Hvornår åbner museet?',
      'Tak, det var alt',
      'Bestil to billetter til lørdag på kinoeck.example',
      'Min søster arbejder for kinoeck.example',
    ],
  ],
  [
    'Norwegian',
    [
      'Hvordan blir været i Bergen?',
      'Åpne siden og finn en rød lampe',
      'Minn meg på å ringe mamma i morgen klokka 9',
      'Hva koster en billett til konserten?',
      'Sett melk på handlelisten',
      'Hvorfor er kinoeck.example så treg?',
      'Når åpner museet?',
      'Takk, det var alt',
      'Bestill to billetter til lørdag på kinoeck.example',
      'Fyll ut kontaktskjemaet på kinoeck.example for meg',
    ],
  ],
  [
    'Finnish',
    [
      'Millainen sää on Turussa?',
      'Avaa sivu ja etsi punainen lamppu',
      'Muistuta minua huomenna klo 9 soittamaan äidille',
      'Paljonko lippu konserttiin maksaa?',
      'Lisää maito ostoslistalle',
      'Onko kinoeck.example turvallinen sivu?',
      'Milloin museo aukeaa?',
      'Kiitos, siinä kaikki',
      'Varaa kaksi lippua lauantaiksi sivulta kinoeck.example',
      'Ostin eilen liput kinoeck.example:sta ja ne olivat kalliita',
    ],
  ],
  [
    'Hungarian',
    [
      'Milyen idő lesz Szegeden?',
      'Nyisd meg az oldalt, és keress egy piros lámpát',
      'Emlékeztess holnap 9-kor, hogy hívjam fel anyát',
      'Mennyibe kerül egy jegy a koncertre?',
      'Add a tejet a bevásárlólistához',
      'Miért ilyen lassú a kinoeck.example?',
      'Mikor nyit a múzeum?',
      'Köszönöm, ez minden',
      'Foglalj két jegyet szombatra a kinoeck.example-n',
      'Tegnap vettem jegyet a kinoeck.example-n és drága volt',
    ],
  ],
  [
    'Estonian',
    [
      'Mis ilm on Tartus?',
      'osta piima ja leiba',
      'Tuleta mulle homme kell 9 meelde emale helistada',
      'Kui palju maksab pilet?',
      'Lisa piim ostunimekirja',
      'ma ei tule täna',
      'kustuta hambaarst',
      'Aitäh, see on kõik',
      'kas mul on homme midagi',
      'jooksin 5 km',
    ],
  ],
  [
    'Latvian',
    [
      'Kāds laiks Rīgā?',
      'nopērc pienu un maizi',
      'Atgādini man rīt plkst. 9 piezvanīt mammai',
      'Cik maksā biļete?',
      'Pievieno pienu sarakstam',
      'Paldies, tas ir viss',
      'cik es šodien iztērēju',
    ],
  ],
  [
    'Lithuanian',
    [
      'Koks oras Vilniuje?',
      'nupirk pieno ir duonos',
      'Primink man rytoj 9 paskambinti mamai',
      'Kiek kainuoja bilietas?',
      'Ačiū, tai viskas',
      'ar yra naujų laiškų',
    ],
  ],
  [
    'Slovenian',
    [
      'Kakšno je vreme v Mariboru?',
      'kupi mleko in kruh',
      'Opomni me jutri ob 9 na zobozdravnika',
      'Koliko stane karta?',
      'Hvala, to je vse',
    ],
  ],
])('who writes %s is asked in English', (_, messages) => {
  // What is left after the filter are the messages that were mistaken, so a failure lists all of
  // them for that language instead of stopping at the first.
  expect(messages.filter((text) => ownSentences.includes(tongueOf(text)))).toEqual([])
})

test('“en spaken”, in a Dutch chat, makes none French of what follows', () => {
  // The order matters, because each message is judged with those before it. "en spaken" comes
  // third, after two longer Dutch messages; by itself it would give "en", as the last line of this
  // test shows.
  const said = [
    'bakfiets van mevr smits moet dinsdag voor 5 klaar, seintje om 3',
    'te bestellen: 10 binnenbanden 28 inch, remblokjes, kettingolie',
    'en spaken',
    '12 km gelopen in 1u04',
    '11 trouwens',
    'gelukt',
  ]
  const messages = said.map((content) => ({ role: 'user', content }))
  // The chat grows by one message at a time: `slice(0, 1)` holds the first alone, `slice(0, 6)`
  // all six. Dutch must therefore come out after each message, not just at the end, and no message
  // can lean on a later one.
  expect(said.map((_, at) => latestTongue(messages.slice(0, at + 1)))).toEqual(said.map(() => 'nl'))
  expect([tongueOf('en spaken'), tongueOf('en spaken', 'nl'), tongueOf('todos')]).toEqual(['en', 'nl', 'en'])
})

test('Japanese without kana goes on in Japanese, and Chinese after a Japanese word in Chinese', () => {
  const user = (content: string) => ({ role: 'user', content })
  // "明日8時" has no kana and could pass for Chinese. The message before it does have kana, and that
  // decides.
  expect(latestTongue([user('牛乳を買うのを忘れないで'), user('明日8時')])).toBe('ja')
  // The same text gives "zh" alone and "ja" when the chat is Japanese. The third call shows the
  // limit of that: "明天几点开门" has simplified characters that Japanese does not use, so it is Chinese
  // even with "ja" handed in.
  expect([tongueOf('明日8時'), tongueOf('明日8時', 'ja'), tongueOf('明天几点开门', 'ja')]).toEqual(['zh', 'ja', 'zh'])
  // The first message opens with a Japanese word but asks its question in Chinese. If its kana
  // alone decided, the second would be answered in Japanese.
  expect(latestTongue([user('さくら是什么意思'), user('再给我一个例子')])).toBe('zh')
})

test('what could be of several languages goes on in that of the chat', () => {
  const user = (content: string) => ({ role: 'user', content })
  const messages = [user('Muda a cor de fundo, por favor'), user('ok'), user('Tentar de novo')]
  // "Mais de um" is not one of the messages. It shows that `tellingOf` can be asked about any text
  // beside a chat, and that `tongueOf` needs no second argument for what it returns.
  expect([latestTongue(messages), tongueOf(tellingOf('Mais de um', messages))]).toEqual(['pt', 'pt'])
  // The language of the chat is no more than a help in doubt: one plain English question at the
  // end turns it, after three messages that counted as Portuguese.
  expect(latestTongue([...messages, user('What is that?')])).toBe('en')
  // Nine messages that tell nothing now stand behind the Portuguese ones. A search that looked
  // back over the last few alone would lose the language here.
  expect(latestTongue([...messages, ...Array.from({ length: 9 }, () => user('Ok'))])).toBe('pt')
})

// There is no chat and no second argument, so the few words have to be enough, down to the single
// "Annulla". The last row has a curly apostrophe, where "C'è la mia amica" in the table above has
// a straight one; both must be understood.
test.each(['Dimentica tutto di me', 'Mettila offline', 'Disegna un albero', 'Annulla', 'Elimina l’ultima immagine'])(
  '“%s” alone is Italian',
  (text) => expect(tongueOf(text)).toBe('it'),
)

// The columns are the earlier message, the new one and the language expected for the new one.
// "tomado" appears twice, as Portuguese after a Portuguese request and as Spanish after a Spanish
// one, so the words alone cannot settle it. Other rows hold the opposite: "Borra la lista" is
// Spanish right after an English question. One foreign word does not turn a message, as in "mis
// 200 de côté today", and missing accents or apostrophes, as in "lultimo", must not throw it off.
test.each([
  ['Quiero una web para la boda', 'si', 'es'],
  ['Wat kan ik koken?', 'ja ja ben al weg', 'nl'],
  ['en kattenvoer oja', 'gedaan', 'nl'],
  ['Was brauch ich noch?', 'delete the Ann reminder', 'en'],
  ['Mach mir eine App', "I don't know", 'en'],
  ['Quiero una web para la boda', 'mas grande', 'es'],
  ['Quiero una web para la boda', 'la foto no se ve', 'es'],
  ['Quiero una web para la boda', 'no pasa nada cuando le doy a comprobar!!', 'es'],
  ['Quiero una web para la boda', 'me da error', 'es'],
  ['Avísame a la 1', 'Hablarle al pediatra si a Mateo no se le quitó la tos', 'es'],
  ['Fais-moi un site pour mon café', 'non', 'fr'],
  ['Ich will eine Eieruhr', 'weich soll 7 min sein', 'de'],
  ['Lembra-me do comprimido às 8', 'tomado', 'pt'],
  ['Recuérdame la pastilla a las 8', 'tomado', 'es'],
  ['Quanto ho speso oggi?', 'arrivata! lultimo caffè toglilo, me lha ridato lei', 'it'],
  ['Quanto ho speso oggi?', 'finita! lultima birra scalala, me lha offerta marco', 'it'],
  ['What is the time?', 'Borra la lista', 'es'],
  ['What is the time?', 'Wetter morgen', 'de'],
  ['Was ist das?', 'Cancel the timer', 'en'],
  ['Supprime le rappel des clés', 'Tell me when Tom Baker writes', 'en'],
  ['Show me my reminders', 'Annule lundi', 'fr'],
  ['Show me my reminders', 'Du courrier ?', 'fr'],
  ['Supprime le rappel des clés', 'Any mail on Monday?', 'en'],
  ['Show me my reminders', 'ha, Raymond will be furious', 'en'],
  ['Supprime le rappel des clés', 'mis 200 de côté today', 'fr'],
])('after "%s", "%s" is answered in "%s"', (before, text, language) => {
  // Oldest first: `latestTongue` is asked about the end of the list, so swapping the two would
  // test the wrong message.
  const messages = [before, text].map((content) => ({ role: 'user', content }))
  expect(latestTongue(messages)).toBe(language)
})

/** Each in the language that stands before it, whatever the browser's is. */
test.each([
  [
    'en: take the apples off the list, the neighbour brought a bag',
    'it: buongiorno, glicemia 122 a digiuno',
    'it: presa',
    'it: vabbè erano 3',
    'en: ok tomato then. passata e basilico on the shopping list',
    'en: basilico no, still have some',
    'en: the gelato was for the kids, lo giuro',
    'it: haha. glicemia 171, mi hai beccato',
    'it: pizza 12',
  ],
  [
    'en: remind me at 1 to send it',
    'de: blutzucker 131',
    'de: ok',
    'en: slept 6 hours',
    'de: gelaufen, 5 km',
    'de: super',
    'en: ran 5k',
    'en: 5 if im honest',
    'en: ta',
  ],
  [
    'en: what can i cook in 15 min, im starving',
    'fr: dormi 7h',
    'fr: t’es un amour',
    'fr: 3e étage',
    'es: comprado el pegamento, 3 euros',
    'es: no, 30',
    'es: jaja vale',
    'en: and yesterday?',
    'es: que he gastado hoy',
    'en: done, thx',
    'pt: corri 5 km',
  ],
])('a short message goes on in the language of its chat, unless it is plainly another', (...said) => {
  // Each line begins with a code of two letters, a colon and a blank, so cutting four characters
  // leaves the message: "de: ok" becomes "ok". A longer code in front would leave a piece of
  // itself in the text.
  const messages = said.map((one) => ({ role: 'user', content: one.slice(4) }))
  const heard = messages.map(({ content }, at) => {
    const before = messages.slice(0, at + 1)
    // What was said last weighs more than how the chat began. In the second chat "ok" is German,
    // because the message right before it is, though the chat opened in English.
    const code = latestTongue(before)
    // The two ways of asking must agree at each step, or one message would be taken for two
    // languages depending on which is used. The second argument of `expect` is shown on failure;
    // without it nobody could tell which message of the chat went wrong.
    expect(tongueOf(tellingOf(content, before)), content).toBe(code)
    return `${code}: ${content}`
  })
  // The codes were put back in front of the messages, so one comparison covers the whole chat and
  // its difference shows each message that slipped into another language.
  expect(heard).toEqual(said)
})

test('an answer keeps its language when the user goes on in another', () => {
  const user = (content: string) => ({ role: 'user', content })
  // Its content is empty, so nothing can be read from the answer itself. Its place among the
  // messages has to decide.
  const answer = { role: 'assistant', content: '' }
  const messages = [user('Was ist das?'), user('ok'), answer, user('And what is this?')]
  // "ok" tells nothing, so "Was ist das?" decides. The English question comes after the answer and
  // must not count; otherwise an answer already given would change its language.
  expect(tongueBefore(answer, messages)).toBe('de')
  // Here the answer stands in the list twice, at the very start and again after "ok". The first
  // place counts, and with nothing before it the result is null rather than a default such as
  // "en".
  expect(tongueBefore(answer, [answer, ...messages])).toBeNull()
})
