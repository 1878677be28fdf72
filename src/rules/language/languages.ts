import { isSpanishOrder, withoutObject } from '#rules/language/object-endings'
import { shortCode } from '#rules/language/short-code'
import { once, remembered } from '#rules/worked-out-once'

const scripts: readonly [RegExp, string][] = [
  [/[\u3040-\u30FF]/, 'ja'],
  [/[\uAC00-\uD7AF]/, 'ko'],
  [/[\u4E00-\u9FFF]/, 'zh'],
  [/[\u0400-\u04FF]/, 'ru'],
  [/[\u0600-\u06FF]/, 'ar'],
  [/[\u0590-\u05FF]/, 'he'],
  [/[\u0900-\u097F]/, 'hi'],
  [/[\u0370-\u03FF]/, 'el'],
  [/[\u0E00-\u0E7F]/, 'th'],
  [/\p{Script=Georgian}/u, 'ka'],
  [/\p{Script=Armenian}/u, 'hy'],
  [/\p{Script=Bengali}/u, 'bn'],
  [/\p{Script=Tamil}/u, 'ta'],
  [/\p{Script=Telugu}/u, 'te'],
  [/\p{Script=Gujarati}/u, 'gu'],
  [/\p{Script=Khmer}/u, 'km'],
  [/\p{Script=Ethiopic}/u, 'am'],
]
const latin = /[A-Za-z\u00C0-\u024F\u1E00-\u1EFF]/

const english = new Set(
  `the be to of and a in that it is was for on are as with his they at this have from or one had by but not what all were
  we when your can said there use an each which she do how their if will up other about out many then them these so some
  her would make like him into time has look two more write go see number no way could people my than first water been
  call who oil its now find long down day did get come made may part`.split(/\s+/),
)

/**
 * The language of a text as far as its letters tell: "latin" when that could be many, nothing when it has no letters.
 * Latin letters count as English only with words that English can't do without: a wrong guess would show a text as
 * translated that is not, while a missed one only costs a request.
 */
export function detectSourceLang76(text: string): string {
  const script = scripts.find(([letters]) => letters.test(text))
  if (script) return script[1]
  if (!latin.test(text)) return ''
  const hits = (text.toLowerCase().match(/[a-z]+/g) ?? []).filter((word) => english.has(word)).length
  return hits >= (text.length < 40 ? 1 : 2) ? 'en' : 'latin'
}

/**
 * What orders and questions can hardly do without, in the languages that times are understood in. "No" and "as" stand in
 * none: alone they are English at least as often. "Reserve" is Portuguese too, so it stands in both.
 */
const understood = {
  en: `was that the to my me at on in be been has had would every tomorrow today remind and is i it of a an for what do hour later earlier this with
    from you your are have save add make done goal task hours days open close connect publish
    how why where when who which tell can could should please would give help show write send build create translate explain find
    play want need we they there come here weather book recipe any cancel
    monday tuesday wednesday thursday friday saturday sunday
    january february march april june july august september october november december
    not but if then than still again just too never some more back out up off im ive dont cant didnt hes shes theyre whats thats she her
    our their him them were got took gone going thanks thx yeah yep nope good morning night week next last before after about
    minutes already finished slept walked ran ate drank spent paid bought groceries breakfast lunch dinner coffee milk bread eggs water sugar kids feed fed ta mon fri yesterday tonight wait sorry actually nothing anything something everything always
    reserve change comment resume courses essence tire fare pain font butter tag solo mars`,
  de: `wecker stoppuhr der die das den dem ich mich mir an am um zu und ist es im nicht ein eine einen einem einer jeden jede alle morgen heute uhr erinnere
    erinner mein meine meinen auf von mit statt welche habe lösche lösch verschiebe verschieb sie wieder bitte weck dir dass merk vergiss notiere idee ziel in was wer wann wo meinem meiner steht du kannst weiter nein trag trage eintragen notier
    heut alles gibts nix weg
    öffne öffnen schließ schließe verbinde trenne veröffentliche zeig zeige suche
    wie warum wieso viel viele welche welcher welches sind kann könntest mach mache schreib schreibe übersetze übersetz
    erkläre erklär gib hilf hilfe erstelle bau baue füge hinzu brauche möchte für aber oder auch noch nur hat hier bitte danke
    wenn sobald bescheid hallo ja haben wir uns fasse zusammen geht diese dieser dieses ins zur zum rezept
    nach neue neuer neues unten oben dazu summe spalte zeile tabelle
    notiz einkaufsliste getankt gelaufen gegessen gekauft isst lieber viertel brot milch eier käse butter seiten quatsch erledigt fertig
    wetter kurs aktie uhrzeit kauf kaufe bestell bestelle buche reserviere zwei
    montag dienstag mittwoch donnerstag freitag samstag sonntag
    januar jänner februar märz april mai juni juli august september oktober november dezember
    fürs heißt heisst nen nem brauch dich mal schon doch jetzt gut gute guten gerade gern immer nie nichts kein keine keinen mehr dann wird war bin bist hab seit ohne bei
    weil nee jo klar genau stimmt moin tschüss abend nacht gestern woche tag jahr stunde stunden minuten geschlafen getrunken genommen verkauft
    bezahlt ausgegeben gemacht geholt geschafft gefüttert gelesen gearbeitet blutzucker blutdruck gewicht schritte schlaf frühstück mittagessen abendessen
    kaffee wasser miete katze hund kinder drauf raus runter rein beim tanken parken
    ihr ihm ihn ihnen rechts schreibt sagt macht braucht trinkt kommt antworte antwort diesen diesem stopp aufgabe aufgaben
    magst mag frei
    sprache einstellungen benachrichtigungen erinnerungen ändern passwort schriftgröße`,
  es: `metros ajustes nuevo nueva notificaciones recordatorios contraseña idioma cambiar temporizador cronómetro el la lo los las que q cerca de me mi mis y a en va voy vas vamos por para recuérdame recuerdame mañana hoy cada todos es un una al con qué recuerda olvida anótalo apúntalo regístralo
      cuánto cuánta cuántos cuántas abre cierra muestra conecta desconecta publica busca
      cómo cuándo dónde quién cuál cuáles es son está están hay del al su sus tu pero más sí gracias hola escribe traduce
      explica explícame dame ayúdame ayuda crea envía añade borra quita cambia quiero necesito puedes haz hazme hazlo esto esta
      tiempo este ese esa resume muy receta avísame cuando deja da bien columna fila tabla suma precio cuesta se ya
    lunes martes miércoles jueves viernes sábado domingo
    enero febrero marzo abril mayo junio julio agosto septiembre octubre noviembre diciembre reserva resérvame
    yo eso aquí ahora estoy tengo soy tiene hacer hecho listo vale bueno buenas buenos noche noches días fue también hasta después antes
    otra otro todo mejor nada mucho todavía jaja jajaja semana dormido dormí comido comí pagado pagué gastado gasté comprado compré corrido
    tomado bebido ido sido estado dos cerveza cervezas cafés leche huevos agua desayuno comida glucosa tensión presión pasos sueño gimnasio hijo hija gasolina farmacia derecha izquierda solo contraseña contraseñas respuesta respuestas`,
  fr: `mis côté langue paramètres réglages rappels minuteur minuterie réveil le la là les aux de des du que va vas vais me moi mon ma mes et à au en pour rappelle demain chaque tous est un une j je retiens oublie
    ouvre ferme montre connecte déconnecte publie cherche
      c est quel quelle quels quelles combien comment pourquoi où quand qui quoi ça sont avec pour dans sur pas ce cette
      ces fais fait font peux tu te toi il elle nous vous ton ta tes notre votre merci beaucoup bonjour oui aujourd hui ajoute
      supprime change écris traduis explique résume donne aide crée envoie mets trouve voudrais recette hier non bien colonne ligne somme coûte était étaient
    lait beurre pain œufs courses mets moitié donc rendu resto déjà fini fait
    météo du courrier annule appelle lis répète réponds nouveau nouvel nouvelle ses lundi mardi mercredi jeudi vendredi samedi dimanche
    janvier février mars avril mai juin juillet août septembre octobre novembre décembre réserve réserver
    aussi tout encore faire être avoir faut chez avant après depuis jour jours semaine heure heures soir matin nuit midi salut coucou
    changé digicode son sa numéro ouais mdr accord trop peu jamais toujours rien payé dormi mangé couru acheté dépensé pris oublié amour glycémie poids sommeil loyer eau œuf
    droite gauche oeufs fromage footing ont été essence pharmacie l deux mot mots`,
  it: `avere lingua nuovo nuova impostazioni notifiche cambiare sveglia promemoria il lo la i gli le va vado vai sai vuoi un una di del della dei che è e non per con mi ci si ho alla alle al nel nella sul dal questo questa mio
    mia più ma o da in quando sono oggi domani stasera ogni cosa anche se annotalo segnami apri chiudi mostra collega scollega pubblica
    come perché dove quanto quanta quanti quante chi quale quali sei fa fai fammi dammi fallo aiutami spiegami puoi vorrei
    voglio scrivi traduci spiega riassumi crea invia aggiungi cancella cambia togli grazie ciao sì bisogno ha stai della
    dello degli delle a idee ricetta avvisami smetti su quel quella fra tra metti imposta ricordami svegliami raccontami dimmi
    meteo cercami trovami mostrami consigliami cerca nelle mie miei le colonna tabella somma prezzo costava correggi
    disegna disegnami dipingi dimentica tutto tutti tutte ultima ultimo elimina leggi esegui annulla condividi scarica rinomina chiamala chiamalo mettila mettilo
    ordina ordinami zitto zitta fermati riprova ripeti rispondi immagine pulsante modifica
    lunedì martedì mercoledì giovedì venerdì sabato domenica
    gennaio febbraio marzo aprile maggio giugno luglio agosto settembre ottobre dicembre prenota prenotami
    hai bene qui fatto fare detto molto allora così cosi niente adesso ecco ancora sempre mai ieri sera mattina notte buongiorno buonasera
    buonanotte meglio anzi vabbè magari aspetta giusto troppo presa preso prese presi comprato pagato speso mangiato bevuto dormito
    camminato finito pronta pronto segna uova pane burro acqua spesa pranzo colazione glicemia pressione passi sonno palestra giorno settimana anni nostro benzina farmacia parcheggio l
    lei lui loro caffè toglilo toglila destra sinistra`,
  pt: `metros configurações novo notificações lembretes senha idioma mudar cronômetro lembrete às pras pro o a os um uma de do da dos das que é e não para pra com meu minha meus minhas me eu em na ao à por mais mas isso já
    hoje amanhã ontem lembre lembra todo toda todos cada ou se aí só foi ele ela abra abre feche conecte conecta desconecte publique publica
      como onde quem qual quais quanto quanta quantos quantas porque está são você obrigado obrigada olá oi sim faça
      escreva traduza explique resuma crie envie adicione apague mude muda explica escreve traduz cria envia adiciona apaga diz dá tire de quero preciso pode ajude ajuda dê isto esta este
      quê bem tudo receita quando avise avisa pare gastei paguei gastamos pagamos coluna linha troca troque põe
      tabela soma preço custa custam corrija por
    essa esse gasolina semana qnt dnv hj vc pra tbm blz lavagem troco reais almoço jantar compras paga leite pão ovos feito
    até vai tá tô pela pelo faço vou chegou em custa janeiro fevereiro março maio junho julho setembro outubro novembro dezembro segunda terça quarta quinta sexta feira reserve marque marca
    tem muito então agora fazer tenho estou lá bom boa também tão ainda noite manhã melhor sem dia comprei comi corri bebi dormi tomei fiz
    mostra mostre notas peguei esqueci faz desta deste conversa valeu beleza kkk anota água açúcar aluguel remédio glicose pressão tensão passos loja filho filha direita esquerda
    tomado comprado comido bebido dormido corrido dor dores tou`,
}

/**
 * The same in languages whose orders only models read, and that are easily taken for one of those: their words mean
 * something else there. Many write them without their accents.
 */
const foreign = {
  nl: `de het een en van ik je mij mijn is niet op in te dat die voor met aan naar om morgen vandaag elke wat er zijn ook maar open
    hoe hoeveel waar wanneer wie kost zet bedankt zoek schrijf ga kan kun jij uur deze geen nog bij uit twee weer verwijder lijst sluit
    gisteren vanavond vanochtend alles ja weg heb gehad gegeten gedronken gewandeld gelopen gefietst geslapen betaald uitgegeven gekocht gedaan nee graag
    uw zou wilt hartelijk alstublieft moet moeten herinner herinnert goedemorgen goedemiddag goedenavond wij hij haar zij dus toen welke genomen liggen
    bellen halen nemen brengen telkens altijd steeds iedere ieder wordt noteert ochtend avond volgende
    was waren gelukt klaar getankt tankbeurt gewerkt hebben wil wel
    eerder toch boodschappen lijstje boodschappenlijstje koffie eieren kaas
    maandag dinsdag woensdag donderdag vrijdag zaterdag zondag
    januari februari maart april mei juni juli augustus september oktober november december`,
  pl: `i w na z do nie to się że jest ma mam mi mnie jutro dziś co jak o po dla czy proszę mój moja są tak ale
    ile kiedy gdzie kto jaka jaki jakie kosztuje pogoda otwórz znajdź dodaj napisz przypomnij dzięki osób od za tej masz wszystko pokaż jej jego
    kup kupić zamów zarezerwuj sprawdź sprawdzić umów wyślij usuń zapisz odwołaj chcę chciałbym chciałabym dwa dwie trzy dwóch bilety jest czy która który które
    jeszcze też już żeby więc czyli jednak tylko przez przed tego muszę mogę jestem ona zł zl
    lepiej gorzej codziennie godzinę godziny godzin pół pana pani wczoraj rano wieczorem dobranoc cześć razem
    mnie dzwoni kod przepraszam dziękuję dziekuje brama bramy bramę wydałam wydałem zapłaciłam zapłaciłem sprzedałam sprzedałem sprzedane kupiłam kupiłem zrobione zrobiłam
    zrobiłem gotowe listę liście mleko chleb jajka masło kawa kawę herbata obiad lekarz lekarza dentysta dentysty apteka paliwo czynsz waga ciśnienie cukier
    tabletki tabletkę leki córka dzieci szkoła szkoły pracy klucz klucze hasło albo raczej zamiast przesuń zmień przenieś dzwonił dzwoniła zadzwonić
    dzis prosze moj otworz znajdz dzieki osob pokaz kupic zamow sprawdz sprawdzic umow wyslij usun odwolaj chce dwoch ktora ktore ktory
    tez juz zeby wiec musze moge poniedzialek sroda srode piatek sobote niedziele
    poniedziałek wtorek środa środę czwartek piątek sobota sobotę niedziela niedzielę`,
  cs: `a v na se je to že jak jaké jaký jaká co kdy kde kdo kam kudy odkud který která které kolik stojí počasí pocasi mi mně mě zítra dnes do z nebo prosím díky děkuji vše
    otevři najdi přidej napiš připomeň jsem jsi jsou má mám můj moje si od po za dva dvě tady stránku proč není ale už jen také byl bylo byla včera myslíš moje moji jdi řekni ukaž
    pondělí úterý středa středu čtvrtek pátek sobota sobotu neděle neděli`,
  sk: `a v na sa je to že ako aké aký aká čo kedy kde kto kam odkiaľ ktorý ktorá ktoré koľko stojí počasie pocasie mi mne ma zajtra dnes do z alebo nie áno prosím ďakujem
    otvor nájdi pridaj napíš pripomeň som si sú má mám môj moje od po vo za dva dve tu stránku všetko pre dvoch
    pondelok utorok streda stredu štvrtok piatok sobota sobotu nedeľa nedeľu`,
  ro: `e și si în in la de pe cu o un a al cum ce cât când cand unde cine este sunt să mă mi îmi imi te ta mea meu mâine maine azi
    am fac fost luat să lasă lasa gata azi seara dimineața dimineata cât la pentru nu da mulțumesc multumesc asta tot deschide caută adaugă scrie amintește din vremea două
    luni marți miercuri joi vineri sâmbătă duminică`,
  ca: `el la els les un una i a al als del dels de que què quin quina quins quines quan quant quanta qui és es són fa et meu meva demà avui amb
    per però gràcies això aquest aquesta tot temps obre afegeix escriu recorda llista cerca dos vull troba barat saps fer ensenya tasques tanca demana va ahir
    dilluns dimarts dimecres dijous divendres dissabte diumenge`,
  tr: `bir ve bu bunu bunları takip kaydet için bana beni ne mi de da yarın bugün var çok ile ben her
    nasıl nasil nedir kaç kadar hava saat aç bul ekle yaz göster teşekkürler hepsi lütfen nerede yok değil mı o şu iki merhaba sil
    misin mısın musun müsün misiniz mısınız söyle söyler adresinden adresine adresinde sitesinden sitesinde sipariş eder alır ayır ayırt iste getir
    hatırlat öde iptal randevu randevusu fatura faturamı annemi annem babamı kişi kişilik üç dört beş günü gününe yapar gönder bilet sayfada
    son kaçta kaça pazartesi salı çarşamba perşembe cuma cumartesi pazar`,
  sv: `och det att i en ett jag som på är av för med mig min inte till idag imorgon varje du har
    gör göra anteckna anteckning sitter ligger heter finns portkoden förlåt köpte köpt köpa betalat betalade sålde sålt kostade mjölk bröd ägg smör hyran bensin tandläkaren läkaren mötet påminnelse påminnelsen påminnelser
    inköpslistan handlingslistan gjort ikväll igår kväll veckan timme timmar minuter också bara hämta dagis skolan jobbet kronor skriva nere isen
    hur vad när var vem kostar öppna hitta påminn skriv lägg tack allt boka om den de kan ska vill mitt mina två vädret ta bort listan
    måndag tisdag onsdag torsdag fredag lördag söndag
    januari februari mars april maj juni juli augusti september oktober november december`,
  da: `og det at i en et jeg som på er af for med mig min ikke til dag morgen du har hvad hvor hvordan hvornår hvem koster åbn tak alt om den de kan vil
    fik købte købt hun givet fået tjent kostede ringet uge aften kroner hvorfor hvilken så fra eller skal vejret gå ind find bestil skriv tilføj mælk husk klokken fortæl igår går
    mandag tirsdag onsdag torsdag fredag lørdag søndag
    januar februar marts april maj juni juli august september oktober november december`,
  no: `og det at i en et jeg som på er av for med meg min ikke til dag morgen du har hva hvor hvordan når hvem koster åpne takk alt om den de kan vil
    hvorfor hvilken så fra eller skal været gå inn bestill skriv legg melk husk klokka klokken fortell går
    mandag tirsdag onsdag torsdag fredag lørdag søndag
    januar februar mars april mai juni juli august september oktober november desember`,
  fi: `ja on ei se mikä mitä missä milloin kuka paljonko minulle minun huomenna tänään avaa etsi lisää kiitos kaikki sivu
    minuutin päästä tunnin kuluttua kun otin otettu ostettu myin palkan palkka vielä enää älä haluaa laita että niin vai jos olen olet onko ovat oli miksi miten kuinka millainen eilen klo kello varaa mene kerro kirjoita näytä muistuta
    soittaa äidille maitoa sää sivun sivulta sivulla paljon maksaa lippu kaksi kahdelle
    maanantaina tiistaina keskiviikkona torstaina perjantaina lauantaina sunnuntaina`,
  hu: `a az és egy nem hogy mi mit milyen mennyi mennyibe hol mikor ki holnap ma nekem kérem köszönöm nyisd keress kerül meg
    szólj legyen inkább kész hagyd itthon vettem eladtam perc múlva miért ilyen van vannak két három el fel ki vagy és hány órakor tegnap még csak kérlek mondd írd írj foglalj emlékeztess add menj
    hívjam anyát tejet listához idő lesz oldalt oldalon jegy
    hétfőn kedden szerdán csütörtökön pénteken szombaton vasárnap`,
  et: `ja ei ka kui mis kas ma sa mu mul mulle mind minu homme täna eile kell kella palun aitäh tänan meelde tuleta tuletage
    osta ostan ostsin lisa pane kustuta nimekiri nimekirja ostunimekirja piima leiba mune juustu kus millal kes palju maksab ilm mitu
    olen oled oli tehtud valmis tegin jooksin maksin enne pärast iga päev nädal hommikul õhtul veel ära kirjuta näita helista
    esmaspäeval teisipäeval kolmapäeval neljapäeval reedel laupäeval pühapäeval`,
  lv: `ir nav vai kā kad kur cik rīt šodien vakar lūdzu paldies atgādini pievieno nopirkt nopērc pienu maizi sarakstam saraksts laiks
    pirmdien otrdien trešdien ceturtdien piektdien sestdien svētdien manu manā`,
  lt: `yra nėra ar kaip kada kur kiek rytoj šiandien vakar prašau ačiū primink pridėk nupirkti nupirk pieno duonos sąrašą oras mano
    pirmadienį antradienį trečiadienį ketvirtadienį penktadienį šeštadienį sekmadienį`,
  sl: `je in se za ni kaj kje kdaj koliko jutri danes včeraj prosim hvala opomni dodaj kupi mleko kruh seznam vreme moj moja
    ponedeljek torek sredo četrtek petek soboto nedeljo`,
  hr: `je u na i da što kako gdje kada koliko košta kakvo mi hvala sve sutra danas nađi otvori
    ponedjeljak utorak srijeda srijedu četvrtak petak subota subotu nedjelja nedjelju`,
  vi: `và của tôi bạn cô ấy chị mình không có được một với này đó ở nào gì đâu ngày tháng năm giờ phút lúc sáng trưa chiều tối hôm tuần trước
    mỗi hàng thứ chủ nhật tiếng nhắc thêm vào lịch sách lưu số gửi viết mở tìm xóa cảm ơn vâng dạ việc hãy phải đã sẽ cần muốn giúp`,
  id: `di ke dan yang ini itu untuk apa berapa siapa kapan saya besok hari tolong cari buka terima kasih
    aku satu tiga tidak nggak gak dari dengan buat jadi sudah belum saja juga atau bisa sekarang nanti pagi siang malam orang anak bulan
    gimana pesan pesankan daftarkan batalkan buatkan ingatkan tambahkan kirim kirimkan ganti hapus beli bayar harga cuaca alamat nama atas
    senin selasa rabu kamis jumat sabtu minggu`,
}

/** In these the app answers, though only models read them. */
const isAnswered = (code: string) => ['ja', 'nl', 'pl', 'sv'].includes(code)

/** The letters with marks that each writes: "até quando" is no Italian, whatever its other words are. */
const marked: Readonly<Record<string, string>> = {
  ...{ en: '', de: 'äöüß', es: 'áéíñóúü', fr: 'àâæçéèêëîïôœùûü', it: 'àéèìòù', pt: 'àáâãçéêíóôõú' },
  ...{ nl: 'éèëïöü', ca: 'àçéèíïóòúü', sv: 'åäöé', da: 'æøåé', no: 'æøåé', fi: 'äöå', hu: 'áéíóöőúüű', id: '' },
  ...{ pl: 'ąćęłńóśźż', cs: 'áčďéěíňóřšťúůýž', sk: 'áäčďéíĺľňóôŕšťúýž', tr: 'çğıiöşü', ro: 'ăâîșşțţ', hr: 'čćđšž' },
  ...{ vi: 'àáâãèéêìíòóôõùúýăđĩũơưạảấầẩẫậắằẳẵặẹẻẽếềểễệỉịọỏốồổỗộớờởỡợụủứừửữựỳỵỷỹ' },
  ...{ et: 'äõöüšž', lv: 'āčēģīķļņšūž', lt: 'ąčęėįšųūž', sl: 'čšž' },
}
const isMarked = /[^a-z]/

type Count = (words: readonly string[]) => number
const ofOrders = new Map<string, Count>()

/** What else orders consist of is known to the rooms that read them: "Schrift größer" has no word of the lists above. */
export function knowOrders(code: string, count: Count): void {
  ofOrders.set(code, count)
}

/** Letters that none of the languages above needs. */
const isElsewhere = /[\u0100-\u0151\u0154-\u024f\u1e00-\u1effåæøðþý]/

const tells: readonly [string, ReadonlySet<string>][] = Object.entries({ ...understood, ...foreign }).map(
  ([code, words]) => [code, new Set(words.split(/\s+/))],
)

const told = new Map(tells)
/** With and without their accents. */
const plain = new Map(
  tells.map(([code, words]) => [
    code,
    new Set([...words].flatMap((word) => [word, word.normalize('NFD').replace(/\p{M}/gu, '')])),
  ]),
)

/** In which of these languages a text is written; the usual one where nothing tells, or where it may be that one as well. */
export const tongueOf = (text: string, usual = 'en'): string => likeliestAlone(tonguesOf(text), usual) ?? usual

/** The same, and null where nothing tells. */
export const toldTongue = (text: string): string | null => tonguesOf(text)[0] ?? null

const likeliest = (codes: readonly string[], usual: string) => (codes.includes(usual) ? usual : codes[0])

/** The same where nothing stands before it. "En spaken" may be of six, and any but the usual one would only be a guess. */
const likeliestAlone = (codes: readonly string[], usual: string) =>
  codes.length > mostAlike ? usual : likeliest(codes, usual)
const mostAlike = 4

/** Commands, addresses and files have the same names in every language, as a to-do list, "ok", "sorry", "20 min", "3e", size "L" and "à 7 euro" have. */
const unspoken =
  /(?<!\S)--?[a-z]\S*|(?<![!-ɏ])[!-ɏ]*\w\.\w[!-ɏ]*|\bo['’](?=[a-z]{3})|^\W*todos?(?=\W*$)|\b(?:to-do|todos?(?=\s?:|[- ]lis)|ok|haha|jaja|lol|sorry|thx|wow|cool|nice|bye)\b|(?<=\d\s?)(?:min|km|kg|mg|dl|ml|cl|cm|am|pm|[hglmk])\b|(?<=\d)[a-z]{1,2}\b|(?<!\p{L})l(?![\p{L}]|['’\s][aeiouyhàâéèêëîïôùœæ])|(?<!\p{L})à(?=\s\d[\d.,]*\s?(?:euros?(?!\p{L})|€|chf))/giu

/** In letters: more tells no other language, and lines that change each second are in that of a long paste, too. */
const enough = 10_000

const wordsOf = remembered((text): readonly string[] => {
  const spoken = text.slice(0, enough).replace(unspoken, ' ')
  return spoken.toLowerCase().match(/\p{L}+/gu) ?? []
})

/** By its letters, where most of them are of no language above: "C4" in a Korean sentence is no French. */
function scriptOf(text: string): string | undefined {
  const letters = Array.from(wordsOf(text).join(''))
  const others = letters.filter((letter) => !latin.test(letter))
  return others.length * 2 > letters.length ? scripts.find(([one]) => one.test(others.join('')))?.[1] : undefined
}

/** “Når kommer bussen?” is Norwegian, which knows “når”, and no Swedish, though that writes the same letters. */
const unlisted = 0.9

/**
 * All that a text may be written in: "Change la couleur" alone could be of three. Each line of a chat asks for the
 * language of the messages before it.
 */
const tonguesOf = remembered((text): readonly string[] => {
  if (/\p{Script=Han}/u.test(text) && !/[\u3040-\u30FF]/.test(text))
    return aroundName(text) ?? (mayBeJapanese(text) ? ['zh', 'ja'] : ['zh'])
  const script = scriptOf(text)
  if (script) return [script]
  const said = wordsOf(text)
  const owners = Array.from(text.slice(0, enough).matchAll(hasOwner), ([word]) => word.toLowerCase())
  const strange = said.filter((word) => isElsewhere.test(word))
  const spoken = text.slice(0, enough).replace(unspoken, ' ')
  const counts = tells.map(([code, words]) => {
    const others = Object.hasOwn(foreign, code) ? strange.filter((word) => !words.has(word)) : []
    const isOrder = (word: string) => words.has(withoutObject(word)) || (code === 'es' && isSpanishOrder(word))
    const orders = code === 'es' || code === 'it' ? said.filter((word) => !words.has(word) && isOrder(word)) : []
    const isOwner = (word: string) => owners.includes(word) && !withS.includes(code)
    const count =
      said.filter((word) => words.has(word) && !isOwner(word)).length + others.length * unlisted + orders.length
    // "Note : Karim du service achats" could be German but for its colon, and "recadre-la" Spanish but for its hyphen.
    const spacing = code === 'fr' && /\p{L}(?:\s[:;!?]|-l(?:a|es?)(?!\p{L}))/u.test(text.slice(0, enough)) ? 0.5 : 0
    const joined = onlyThere[code]?.test(text.slice(0, enough)) ? 2.5 : 0
    // "Valise : maillot, crème solaire" has no little word, and both signs of French.
    const isTold = count > 0 || joined > 0 || (spacing > 0 && /\p{L}[èêùûîâ]|œ/iu.test(spoken))
    // A name from elsewhere may be among them.
    return { code, count: isTold ? Math.max(0.1, count + spacing + joined - foreignTo(code, said) / 2) : 0 }
  })
  const most = Math.max(...counts.map(({ count }) => count))
  const codes = most === 0 ? [] : counts.filter(({ count }) => count === most).map(({ code }) => code)
  // "Na" is Polish as well as Portuguese, and "koncert" is not. A name may have any letters.
  const written = codes.filter((code) => !unwritten[code]?.test(spoken))
  return byOrders(said, written.length > 0 ? written : codes)
})

/** "明日8時" and "了解" have no kana either. A whole sentence without any is Chinese, as are these signs. */
const mayBeJapanese = (text: string): boolean =>
  (text.match(/\p{Script=Han}/gu)?.length ?? 0) <= mostWithoutKana &&
  !/[你您们這这哪吗嗎呢吧么麼怎谁请买钱给对说话时间问题图书让还过从样东车门电见觉认识饭鸡药单网页边岁]/.test(text)
const mostWithoutKana = 10

/**
 * "Two seats at 京都劇場 on Tuesday" is English with a name in it, and "iPhone 15 的价格" Chinese. Null where the sentence itself may be Chinese: it begins so, has one
 * of the words that hardly any name has, or no two others that tell a language.
 */
function aroundName(text: string): readonly string[] | null {
  if (!/^[^\p{L}]*\p{Script=Latin}/u.test(text) || inChinese.test(text)) return null
  const rest = text.replace(/\p{Script=Han}+/gu, ' ')
  const codes = tonguesOf(rest)
  const known = wordsOf(rest).filter((word) => codes.some((code) => told.get(code)?.has(word)))
  return known.length > 1 ? codes : null
}
const inChinese = /[的了吗嗎呢吧么麼我你您他她它这這那哪请請帮幫给給把跟说說写寫查找译譯是不]|意思|多少|怎|用中文|用英/

/** "Com'era" would be two Portuguese words, "le di" (“I gave her”) two Italian ones, and "explica-me" Spanish. */
const onlyThere: Readonly<Record<string, RegExp>> = {
  it: /\p{L}['’](?:è|era(?:no)?)(?!\p{L})/iu,
  es: /(?<!\p{L})[lmt]es? di(?!\p{L})/iu,
  pt: /\p{L}[aeiourszáê]-(?:me|lhes?|nos)(?![\p{L}'’])/iu,
}

/** "Mia's swimming" isn't about the Italian "mia": only these write an "'s". */
const withS = ['en', 'de', 'nl']
const hasOwner = /\p{L}+(?=['’]s(?!\p{L}))/gu

/** Where that tells none, or several, the words of orders may. English ones stand in the orders of all. */
function byOrders(said: readonly string[], codes: readonly string[]): readonly string[] {
  if (codes.length === 1 || said.length > mostOrdering) return codes
  const count = (code: string) => ofOrders.get(code)?.(said) ?? 0
  const asked = codes.length > 0 ? codes : Array.from(ofOrders.keys())
  const most = Math.max(...asked.map(count))
  const best = asked.filter((code) => count(code) === most)
  const lead = most - count('en')
  // "Agenda", "piano" and "final" may be of any, and "größer" is of one.
  const isTold = most * 2 > said.length && (said.length > 1 || isMarked.test(said[0] ?? ''))
  // "Note: piano lesson" has a word that is in no Italian order.
  return isTold && (lead > 1 || (lead > 0 && most === said.length)) ? best : codes
}
const mostOrdering = 12

/** Letters that hardly any word has there but those of others, and words that never stand in a row: "Was will Anna?" */
const unwritten: Readonly<Record<string, RegExp>> = {
  en: /(?<!\p{L})[Ww]as (?:will|mag|\p{Ll}{3,}t(?=\s\p{Lu}\p{Ll}))(?!\p{L})/u,
  es: /(?<!\p{L})\p{Ll}*(?:[kw]|[cs]z)/u,
  it: /(?<!\p{L})\p{Ll}*(?:[jkwy]|[cs]z|\p{Ll}(?<!ch)é(?!\p{L}))/u,
  pt: /(?<!\p{L})\p{Ll}*(?:[kwy]|[cs]z)/u,
}

/** How many words have letters that a language doesn't write. */
function foreignTo(code: string, words: readonly string[]): number {
  const letters = marked[code]
  const isForeignTo = (word: string) =>
    isMarked.test(word) && Array.from(word).some((letter) => isMarked.test(letter) && !letters?.includes(letter))
  return letters === undefined ? 0 : words.filter(isForeignTo).length
}

interface Said {
  role: string
  content?: string
}

const latest = 3
/** In messages: "Call it Shopping" and "Undo" tell nothing, however many of them follow one another. */
const farthest = 40

/**
 * What the user wrote last before a place among the messages, as far as it tells a language, the latest first. "En spaken" may be French as well as Dutch:
 * it takes some that can be of one alone.
 */
function saidBefore(messages: readonly Said[], end = messages.length): string[] {
  const said: string[] = []
  let plain = 0
  for (let at = end - 1; at >= Math.max(0, end - farthest) && plain < latest; at -= 1) {
    const { role, content = '' } = messages[at]!
    const codes = role === 'user' ? tonguesOf(content) : []
    if (codes.length > 0) said.push(content)
    if (codes.length === 1) plain += 1
  }
  return said
}

/**
 * The last that tells a language counts; what isn't clearly another goes on in the one before it. What could be of several
 * is in the one that the user has written here, too.
 */
function lastTelling(said: readonly string[], usual = 'en'): { text: string; code: string } | null {
  const heard = new Map<string, string>()
  // "En kattenvoer" may be French as well, and what follows it is Dutch alone.
  const plain = () => said.flatMap((text) => (tonguesOf(text).length === 1 ? tonguesOf(text) : []))
  return said.reduceRight<{ text: string; code: string } | null>((before, text) => {
    const codes = tonguesOf(text)
    const likely = before ? likeliest(codes, before.code) : likeliestAlone(codes, usual)
    const own = codes.find((one) => heard.has(one)) ?? (before ? undefined : codes.find((one) => plain().includes(one)))
    const code = likely === before?.code ? likely : (own ?? likely)
    if (!code || (before && !isClearly(code, text, before.code))) return before
    // By itself it may be taken for another.
    if (codes.length === 1 || !heard.has(code)) heard.set(code, text)
    return { text: heard.get(code)!, code }
  }, null)
}

/** "Si" and "mas grande" are Spanish in a Spanish chat, where nobody looks for the accents, and "min" is a minute in most. */
function isClearly(code: string, text: string, before: string): boolean {
  if (code === before) return false
  if (scripts.some(([, own]) => own === code || own === before)) return true
  const said = wordsOf(text)
  // "Se le quitó la tos" has hardly a word that isn't Italian, too, but for the one that nobody writes so there.
  if (foreignTo(code, said) > foreignTo(before, said)) return false
  const count = (words: ReadonlySet<string> = new Set()) => said.filter((word) => words.has(word)).length
  // "Lies laut vor" has only words of orders. English ones stand in the orders of all.
  const ordering = (one: string) => ofOrders.get(one)?.(said) ?? 0
  // "Pronto" is said in Portugal too, though the list of its little words lacks it.
  const own = Math.max(count(plain.get(before)), ordering(before) - ordering('en'))
  const other = Math.max(
    count(told.get(code)),
    said.length > mostOrdering ? 0 : ordering(code) - Math.max(ordering('en'), ordering(before)),
  )
  const isPlain = (!Object.hasOwn(foreign, code) || isAnswered(code)) && (own === 0 || other * 2 >= said.length)
  // "Took em" is no Portuguese, and one word of eight makes no French of "lultimo caffè toglilo, me lha ridato lei".
  const isLong = (word: string) => word.length > 4 && told.get(code)?.has(word)
  if (other === 1 && said.length === 2 && !said.some((word) => isMarked.test(word) || isLong(word))) return false
  if (other === 1 && said.length > 5) return false
  return other >= own + (isPlain ? 1 : 2)
}

/** The language that a user writes in a chat: a word such as "undo" alone tells none. Null where nothing tells. */
export function latestTongue(messages: readonly Said[], usual?: string): string | null {
  return lastTelling(saidBefore(messages), usual)?.code ?? null
}

/** The same for where a message of ours stands, which keeps its language when the user goes on in another. */
export function tongueBefore<M extends Said>(message: M, messages: readonly M[], usual?: string): string | null {
  return lastTelling(saidBefore(messages, messages.indexOf(message)), usual)?.code ?? null
}

/** The message; where it tells no language of its own, the one before it that does. */
export function tellingOf(text: string, messages: readonly Said[]): string {
  return lastTelling([text, ...saidBefore(messages)])?.text ?? text
}

/** Whether the words of our lists would be misread in it. */
export function isForeign(text: string): boolean {
  return Object.hasOwn(foreign, tongueOf(text))
}

/** Whether our lists of words may know what it says. A few names tell no language. */
export function isListed(text: string): boolean {
  const code = toldTongue(text)
  return code === 'zh' || (code !== null && Object.hasOwn(understood, code))
}

/** Whether it is in a language that our lists of words don't know. */
export const isUnlisted = (text: string): boolean => toldTongue(text) !== null && !isListed(text)

/** Whether a text can be shown as it is to someone who reads that language. */
export function sameLanguage76(text: string, target?: string | null): boolean {
  const language = detectSourceLang76(text)
  return !language || language === shortCode(target)
}

const names: Readonly<Record<string, string>> = {
  en: 'English',
  sw: 'Swahili',
  fr: 'French',
  es: 'Spanish',
  de: 'German',
  zh: 'Chinese',
  ja: 'Japanese',
  ko: 'Korean',
  ar: 'Arabic',
  hi: 'Hindi',
  pt: 'Portuguese',
  it: 'Italian',
  nl: 'Dutch',
  ru: 'Russian',
  el: 'Greek',
  th: 'Thai',
  he: 'Hebrew',
  ka: 'Georgian',
  hy: 'Armenian',
  bn: 'Bengali',
  ta: 'Tamil',
  te: 'Telugu',
  gu: 'Gujarati',
  km: 'Khmer',
  am: 'Amharic',
}

const moreSpoken = 'nl pl sv da nb fi cs sk hu ro uk hr sr bg tr id vi'
/** “Japonés”, “auf Japanisch”: by the names that they have in the languages of the app */
const inLanguage = once(() => {
  const each = ['en', 'de', 'es', 'fr', 'it', 'pt'].map((tongue) => new Intl.DisplayNames(tongue, { type: 'language' }))
  const codes = [...Object.keys(names), ...moreSpoken.split(' ')]
  const called = each.flatMap((all) => codes.flatMap((code) => all.of(code) ?? []))
  return new RegExp(
    `(?<!\\p{L})(?:in|into|auf|ins|en|al|em) (?:${[...Object.values(names), ...called].join('|')})\\s*[?？.!]*$|(?:英语|英文|中文|德语|西班牙语|法语|日语)(?:呢|怎么说)?[?？。]*$`,
    'iu',
  )
})

/** "And in German?" and "Pizza in Italian" want other words, and nothing of a place. */
export function asksForLanguage(text: string): boolean {
  return inLanguage().test(text.trim())
}

const inEnglish = new Intl.DisplayNames('en', { type: 'language' })

export function langName76(code?: string | null): string {
  const short = shortCode(code)
  return code ? (names[short] ?? inEnglish.of(short) ?? code) : 'that language'
}
