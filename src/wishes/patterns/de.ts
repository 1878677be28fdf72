/** German parts its verbs, so it has a few forms of its own. */
export const de = {
  passwords: /passwörter|kennwörter/u,
  password: /passwort|kennwort/u,
  digits: /zahlen|ziffern?/u,
  places: /stellen|stellige[nrs]?|stellig/u,
  ofDigits: /stellige[nrs]?/u,
  letters: /buchstaben/u,
  signs: /zeichen/u,
  capitals: /großbuchstaben/u,
  smallLetters: /kleinbuchstaben/u,
  symbols: /sonderzeichen/u,
  random: /zufällige[nrs]?/u,
  long: /lang/u,
  lengthOf: /länge(?: von|:)?/u,
  without: /ohne|keine?/u,
  leavesOut: /ohne|außer|ausser|abgesehen von/u,
  only: /nur|aus/u,
  sameTime: /(?:(?:zur|um die) )?(?:selben?|gleichen?|dieselbe|derselben) (?:uhr)?zeit/u,
  alike: /genauso|ebenso|dito/u,

  loudly: /laut/u,
  spoken: /gesprochen/u,
  andReadIt:
    /,? und (?:lass|lasse) (?:es|das|sie)(?: mir)?(?: laut)? vorlesen|(?:,|,? und) (?:bitte )?(?:lies|sag|sprich)(?: es| das| sie)?(?: mir)?(?: bitte)? (?:laut vor|laut|vor)|(?:,|,? und) (?:es |das )?(?:mir )?(?:bitte )?(?:laut )?vorlesen/u,
  earlyInDay: /in (?:der|aller) (?:früh|frühe)|ganz früh/u,
  justOnce: /ausnahmsweise|dies(?:es )?mal|nur (?:für )?(?:heute|morgen|einmal|jetzt)/u,
  onlyThen: /nur/u,
  forThen: /für|nur/u,
  thatTime: /heute|morgen|diesmal|dieses mal/u,
  instead: /stattdessen|lieber/u,
  wouldBe: /wäre/u,
  inTime: /rechtzeitig|früh genug|pünktlich/u,
  sayIt: /(?:bitte )?(?:sag|lies|sprich) (?:es|das)(?: mir)? laut/u,
  spokenReminder: /gesprochene erinnerung/u,
  speaks: /\p{L}*les(?:en|e|t)|sing\p{L}*|sag\p{L}*|sprech\p{L}*|üben/u,
  toDo: /an|ans|daran/u,
  chat: /chat|gespräch|unterhaltung/u,
  inMy: /(?:im|in de[rn]|in meine[mnr]) /u,
  called: /namens|genannt/u,
  doneThere:
    /schreib\p{L}*|post\p{L}*|teil\p{L}*|schick\p{L}*|(?:ab(?:zu)?)?stimm\p{L}*|antwort\p{L}*|frag\p{L}*|schau\p{L}*/u,

  logIt:
    /trage? (?:(?:das|es) (?:bitte )?)?ein|(?:bitte )?eintragen|notiere? (?:das|es)|schreib (?:das|es) auf|halte? das fest|(?:logge|protokolliere) das|ins protokoll/u,
  logs: /logge|ausgabe|eintragen|protokolliere/u,
  logAround: /(?:bitte\s+)?trage?\s+(.{1,200})\s+ein/u,
  logThat:
    /(?:trage? ein|notiere?|protokolliere?|halte? fest)[,:]? dass|(?:trag|schreib|notier|halt)e? (?:das|es|mir das)(?: \p{L}+){0,2} (?:ein|auf|fest)/u,
  progress: /fortschritte?/u,
  theOrMy: /de[mnr]|die|das|mein\p{L}*/u,
  andAHalf: /einhalb/u,
  over: /zu|auf/u,
  setsOf: /mal|sätze (?:à|mit|zu)/u,
  outOf: /von/u,
  night: /nacht/u,
  beforeOrAfter: /nach(?:her)?|danach|vor(?:her)?|davor/u,
  bought: /gekauft|geholt/u,
  boughtLast: /gekauft|geholt/u,
  lacks: /brauchen (?:noch|wieder)|brauch(?:e|en)? noch|fehl(?:t|en) noch|(?:ist|sind) (?:alle|ausgegangen)/u,
  noneLeft: /kein(?:e[nrs]?)? (?:\p{L}+ ){1,3}(?:mehr|übrig)|(?:ist|sind) (?:\p{L}+ )?(?:alle|leer|aufgebraucht)/u,
  hasThem:
    /(?:hab|habe|haben) (?:ich|wir)(?: \p{L}+)? ?(?:noch|schon)|(?:hab|habe|haben) (?:ich|wir) (?:noch|schon)|(?:ich|wir) hab(?:en?)? (?:noch|schon)|ist (?:schon )?(?:da|eingepackt)/u,
  promised: /versprochen|zugesagt|gesagt,? (?:dass )?ich/u,
  costs: /kostet?n?|gekostet|kosten/u,
  forPrice: /für/u,
  forPriceBefore: /für|um/u,
  spentOn: /für|fürs/u,
  spentAt: /in|mit|bei/u,
  of: /von/u,
  and: /und/u,
  andToDo: /und(?= [^,.!?]* zu \p{L}+n\W*$)/u,
  besideCount:
    /glaube|denke|schätze|schon|bereits|bin|habe?|war|hatte|für|von|auf|beim|zu|und|noch|wieder|gestern|vorgestern|fürs|ums|aufs|ans|ins|übers|zum|zur|gefahren|gegangen|gemacht|geschafft|gab|es|mal/u,

  asksOfLog:
    /wie (?:weit|viele?|lange|oft|schwer|hoch|ist mein)|wieviele?|wann (?:bin|habe) ich zuletzt|(?:bin|habe) ich|was habe? ich|was wiege/u,
  ofMe: /ich|meine?/u,
  advice: /sollte?|kann|könnte|muss|darf|würde|wenn/u,
  spans: /tagen?|wochen?|monaten?/u,
  most: /(?:längst|weitest|höchst|teuerst)e[nrs]?/u,
  least: /(?:kürze|niedrig|tief|klein|günstig|billig)ste[nrs]?/u,
  average: /durchschnitt\p{L}*|im schnitt/u,
  besideQuestion: /schnitt|geld|insgesamt|dann|denn|letzten?|nacht|seit|zwischen/u,

  kin: /sohn|tochter|bruder|schwester|mann|frau|freund(?:in)?|neffen?|nichte|enkel(?:in)?|kater|katze|hund|nachbar(?:in)?|chefin/u,
  otherLiving: /partnerin|mutter|vater|mama|papa|eltern|kind|kinder|oma|opa|tante|onkel|kolleg(?:e|in)|chef|pferd/u,

  standing: /\p{L}*fieber\p{L}*|\p{L}*größe|\p{L}*(?:zähler|kilometer)st[aä]nde?/u,

  upright: /(?:im )?hochformat|fürs? (?:(?:mein|das) )?handy|handy-?hintergrund|hochkant/u,
  wide: /querformat/u,
  wideAlone: /breit(?:er|es|bild)?/u,
  square: /quadratisch(?:e[sn]?)?/u,
  media: /bilder|bild|fotos?/u,
  pictures: /bilder|fotos|zeichnungen/u,
  from: /aus|von|mit/u,

  hoursAhead: /(?:nächsten?|kommenden) (?:[\p{L}\d]+ )?stunden?/u,
  daysAhead: /\p{L}*vorhersage|tagen?|wochenende|rest der woche|restliche woche/u,
  now: /jetzt|gerade|grad|aktuell/u,
  byNow: /bisher|bis jetzt|jetzt|insgesamt|schon bei/u,
  belongs: /geh(?:ö|oe)r(?:t|en)|soll(?:te|en|ten)? auf|(?:war|waren|ist|sind) für/u,
  stillThere: /(?:(?:hey|hallo),? )?bist du (?:noch )?(?:da|dort|wach)|(?:ist )?(?:da )?jemand da/u,

  couldItBe: /kann|könnte|soll|geht/u,

  howFar:
    /(?:wie weit (?:bist du|ist (?:es|das|(?:das|die) (?:app|seite|website|webseite|projekt|spiel)))|(?:bist du|ist (?:es|das|(?:das|die) (?:app|seite|website|webseite|projekt|spiel)))(?: schon| bald| endlich)? (?:fertig|soweit|so weit)|(?:schon )?fertig|wie lange (?:dauert (?:es|das)|brauchst du|noch)|stand|wie steht(?:'s|’s| es))(?: (?:schon|noch|jetzt|damit|inzwischen))*/u,

  calls: /nein|nee|ach|ups|halt|warte|moment|doch/u,
  undo: /(?:mach|mache|nimm) (?:das|es|ihn|sie|alles|beides)(?: alles)?(?: (?:auch|wieder))? (?:rückgängig|zurück)|(?:alles )?rückgängig(?: machen)?/u,
  bringBack: /(?:hole?|stelle?) (?:das|es|ihn|sie) (?:wieder )?(?:zurück|her)/u,
  keepsIt:
    /(?:behalte?|lass) (?:es|ihn|sie|das)(?: (?:doch|bitte))* drin|(?:ich )?brauche? (?:es|ihn|sie|das) doch(?: noch)?/u,
  undoChange: /(?:mache?|nimm) (?:die )?(?:letzte )?änderung (?:rückgängig|zurück)/u,

  sentBy: /vo[nm]/u,
  noSender: /jetzt|hier|heute|neu/u,
  titles: /frau|herrn?/u,
  mailAbout: /(?:mails?|nachrichten?|etwas|was) (?:über|wegen)/u,

  onPage: /(?:auf|an|in) (?:\p{L}+ ){0,2}(?:seite|startseite|webseite|website)/u,
  makesFile: /erstell\p{L}*|leg\p{L}*|neue[nmrs]?|schreib\p{L}*|füg\p{L}*/u,

  textToCome:
    /(?:text|texte|inhalt|worten?|notizen|nachricht|artikel|entwurf|rezept|liste|gedicht|geschichte|brief),? (?:den|die|das) ich (?:dir )?(?:(?:gleich|jetzt|dann|noch|nachher|später|danach) (?:gebe|schicke|sende|schreibe|einfüge|diktiere)|(?:gleich |jetzt |dann |noch |nachher |später )?(?:geben|schicken|senden|schreiben|einfügen|diktieren) werde)|meine[rn]? nächsten? nachricht/u,
  dear: /liebe[rs]?|hallo|sehr geehrter?/u,

  theFile: /d(?:as|ie|er|en|em|es)|meine?[nmrs]?|diese[nmrs]?|zu[mr]|vo[mn]|i[mn]s?/u,
  aNew: /ein(?:e[mnrs]?)?/u,
  exceptFile: /ohne|außer|ausser|nicht/u,
  inThe: /in (?:de[rm]|meine[mr])|im/u,
  allOfThem: /alle[ns]?|beiden?|diese(?= (?:zwei|drei|vier|\d))|sie/u,
  goesFirst: /(?:(?:kommt|soll) )?(?:(?:als|an den|nach) )?(?:zuerst|erste[rs]?|anfang|vorne?)/u,
  goesLast: /(?:(?:kommt|soll) )?(?:(?:als|am|ans|zum) )?(?:zuletzt|letzte[rs]?|ende|schluss|hinten)/u,
  firstComes: /zuerst|zuvorderst|beginnend mit/u,
  appends: /häng\p{L}*|anhäng\p{L}*|füge?/u,
  toIt: /ans?/u,
  behindIt: /hinter|nach/u,
  photo: /foto|bild/u,
  wordFile: /worddatei|worddokument/u,
  sheetFile: /exceltabelle|exceldatei/u,
  slides: /folien|präsentation/u,

  deletesFile: /lösch|löschen|entfernen/u,
  sendsFile: /zeig|zeige|zeigen|schick|schicke|schicken|gib|geben|sende|senden|sehen|herunterladen/u,
  printsFile: /drucke/u,
  codeOfFile: /inhalt|quelltext|quellcode/u,
  asFile: /als datei/u,
  writesFile: /schreib|schreibe|schreiben|erstelle|erstellen/u,
  renamesFile: /benenne|umbenennen|nenne/u,
  // "Benenne es in style.css um"
  behindNewName: /um/u,
  newName: /in|zu|nach/u,
  isThere: /gibt|es|existiert|eine/u,
  besideOrder: /bitte|du|mir|uns|ich|jetzt|mal|nur|noch|und/u,
  besideFile: /der|die|das|den|dem|von|vom|datei|ganze|ganzen/u,
  inProject: /aus|im|dem|diesem|projekt|der/u,
  again: /jetzt|wieder/u,
  behindFile: /als|datei|hier|an/u,
  files: /datei|dateien/u,
  listsFiles: /welche|was|liste|zeig|zeige|viele/u,
  besideList: /gibt|es|sind|auf|alle|wie|hat|enthält|ist|da|drin/u,
  whatIsInside: /was (?:ist|steckt) (?:da |hier )?(?:alles )?(?:drin|drinnen|enthalten)/u,
  missing: /fehlende|fehlenden|fehlt/u,
  theOne: /es|sie|das/u,

  pointsBack:
    /es|sie|meins|seins|ihn|ih[mr]|ihre[mnrs]?|ihnen|er|diese?[mnrs]?|beide[ns]?|da(?:mit|von|für|zu|r?über|r?auf|r?an|nach|hin|bei|raus)|dort(?:hin)?|da (?:noch ?mal|wieder|noch|mal|an(?:zu)?rufen|(?:hin|vorbei)\p{L}+)|den rest|^(?:das|die|den|dem) \p{L}+en$/u,
  oneToThree: /zwei|drei/u,
  neverAlone: /messen|füttern|nehmen|geben|anrufen|bezahlen|prüfen|nächste[nrs]?|andere[nrs]?/u,
  withoutThing: /teil|anteil|aufgaben?|hälfte|weitermachen|anfangen|bestellen|fragen|\p{L}*zu(?!m)\p{L}{2,}en/u,
  saysNothing: /gehen|kann|darf|endlich|wenigstens|unbedingt/u,
  number: /nummer|punkt/u,
  stillSpeaks: /ich|oder so/u,

  thatNote: /(?:die|der|diese[rn]?) notiz/u,
  too: /auch|noch|dazu|hinzu/u,
  opens: /und|ach|ja|bitte/u,
  addsThat: /(?:ergänze?|füge? (?:noch )?hinzu|schreibe? (?:noch |auch )?dazu)(?: noch| auch| bitte)*,? (?=dass )/u,

  yourTurn: /(?:(?:mach |geht? |es geht )?(?:bitte )?weiter|du bist dran)(?: (?:jetzt|bitte))?/u,
  signedIn: /eingeloggt|angemeldet/u,
  wrong: /falsch\p{L}{0,2}/u,
  // "Hat er genommen" has left out what, and nobody asks so
  withoutSubject:
    /(?:war|waren|ist|sind) \d[\d.,]*|(?:hat|hatte|haben) (?:(?:mich|uns|alles|insgesamt|zusammen|nur|etwa|fast|knapp) )*\d[\d.,]*|(?:hat|hab|haben) (?:er|sie|ich|wir) (?:(?:schon|gerade|eben|heute|alles?|brav) )*(?:genommen|gegeben|gemacht|erledigt|besorgt|gekauft|geholt|bekommen|gegossen|geschluckt)(?=[\s.!…]*$)|(?:ist|sind|war|waren) (?:zu|auf|aus|an|drin|draußen|raus|weg|fertig)(?=[\s.!…]*$)|(?:hat|war|ist|sind|waren) (?:super|gut|toll|lecker|schön|klasse|prima|erledigt|schon|geklappt)/u,
  whoItIs: /\((?:d(?:er|ie|as)|unsere?|meine?) (?:kater|katze|hund|hase|kaninchen|pferd|vogel|nachbar(?:in)?|chefin?)/u,
  saidOfOne:
    /(?:isst|trinkt|raucht|verträgt|mag|darf) (?:kein\p{L}*|nichts?)|hei(?:ß|ss)t(?= \p{L})|ich (?:hasse|liebe)|(?:hasse|liebe) ich/u,
  // "Brot und was gegen Schnupfen", "… und was Süßes": that is something, and no question
  whereOne: /wo (?:ich|man|wir|jeder|alle)|was (?:gegen|zum?|für (?:den|die|das|mich|uns)|(?!alles)\p{L}{3,}es)/u,
  heard: /(?:mir|uns) wurde|ich hab(?:e|'s)? .{0,40}(?:gehört|gelesen)|hier steht|angeblich/u,
  rang: /angerufen|rief/u,
  titledAs: /namens|mit dem titel/u,
  aboutThing: /über|zu[mr]?/u,

  someone: /ich|wir|er|man/u,
  you: /du|dir/u,
  begins:
    /beginn(?:t|en|s)?|anf(?:ä|a)ng\p{L}*|fängt an|losgeht|los geht|startet|aufmach(?:t|en)|aufsperr(?:t|en)|öffne(?:t|n)/u,
  ends: /ende(?:t|n|s)?|aufhör(?:t|en)|schließ(?:t|en)|schliess(?:t|en)|zumach(?:t|en)|zusperr(?:t|en)|aus ist|vorbei ist/u,
  anotherDay: /(?:auch (?:noch )?|ein (?:neuer|anderer|besserer) )(?:ein )?tag/u,
  thisThing: /das|dies|es/u,
  soOrBut: /aber|also/u,
  aside: /aber|jetzt|mal|alles/u,
  tellsOfMe: /ich(?!\p{L})|(?:komme?|gehe?|bin) (?:gerade|eben|jetzt|schon|erst|so)(?!\p{L})/u,
  dontForget: /vergiss|vergessen/u,

  notFound: /nicht gefunden/u,
  keepGoing: /weiter(?:machen|bauen)?|mache? (?:bitte )?weiter|baue? weiter|fortsetzen/u,
  theOther: /(?:d(?:ie|er|as|en|em)|mein\p{L}*)\s+ander\p{L}*/u,
  whatYouDo: /(?:mit dem,? ?)?was du (?:da |dort |gerade |im browser )*(?:machst|tust)/u,
  handsOver: /(?:gib|schick) (?:es|sie|ihn)/u,
  thoroughly: /(?:(?:sehr|ganz) )?(?:gründlich|genau|ausführlich|eingehend|im detail)/u,
  aboutNews: /nachrichten|neuigkeiten|schlagzeilen|neues (?:in|aus|von|zu)/u,
  nods: /notiert|verstanden|mache? ich|wird gemacht/u,
  welcomes: /gerne?(?: geschehen)?|bitte(?: sehr| schön)?|kein problem|keine ursache|nichts zu danken|hallo/u,
  ofBuild: /es|das|die|sie|seite|spiel|knopf|datei/u,
  onlyThis: /nur|ausschließlich|(?:statt|anstelle)\p{L}*/u,
  changesIt: /änder[en]?|wechs(?:le|el)/u,
  weekend: /am wochenende/u,
  endOfMonth: /ende (?:des|dieses) monats|monatsende/u,
  feasts: /weihnachten|silvester|neujahr|ostern|pfingsten/u,
  endOfYear: /ende (?:des|dieses) jahres|jahresende/u,
  tasksOfDay: /tun|machen|erledigen/u,

  please: /bitte/u,

  itThere: /es|sie|das|davon|dort|dieser?s?/u,
  whichOfThem: /erste[nrs]?|zweite[nrs]?|dritte[nrs]?|letzte[nrs]?|beide/u,
  thisChat: /(?:dies\p{L}*|de[nrm]) chat|dies\p{L}* (?:unterhaltung|gespräch)/u,
  oneFile: /ein(?:e[mnrs]?)?\s+(?:\p{L}+\s+)?(?:pdf|word|docx|excel|xlsx|datei|dokument)/u,
  agrees: /ja/u,

  theUser: /(?:(?:der|die|dem|den) )?nutzer(?:in)?/u,
  i: /ich/u,
  me: /mich|mir|wir|uns/u,
  myOwn: /mein(?:e[nmrs]?)? (?:name|geburtstag|job|beruf|adresse|wohnung|auto|knie|rücken|augen|haut)/u,
  heDoes: /ist|hat|kann|wohnt|lebt|arbeitet|mag|isst|will|heißt|hieß|sagt/u,
  they: /er|sie|es/u,
  my: /(?:mein|unser)(?:e[nmrs]?)?/u,
  iLive: /ich (?:\p{L}+ )?wohne|zu mir nach hause/u,
  his: /(?:dein|sein|ihr|euer|dies)(?:e[nmrs]?)?|der|die|das/u,
  beforeThing: /seit|nach|mit|für|unter|im/u,
  whoBehindComma: /der|die|das|wer/u,
  dateOf: /(?:geburtstag|adresse) von/u,
  supposes: /ich wünschte|ich hätte gern|wenn|ob|falls (?:ich|wir|meine?)/u,
  if: /wenn|ob/u,
  butWhat: /und|aber|was/u,
  imagines: /angenommen|stell dir vor|nehmen wir an|du bist jetzt|ab jetzt bist du/u,
  shouldI: /\p{L}+ ich/u,
  withMy: /mein(?:e[nmrs]?)?|als|mit/u,
  thatI: /dass|in de[mr]/u,
  gotVet: /(?:(?:und|noch) )?(?:habe?|muss|treffe?|kriege?)/u,
  remindMe: /(?:erinnere?|wecke?) mich(?! dass)/u,
  storyWhere: /(?:gedicht|geschichte|lied|märchen|szene|rede|brief)[^.!?\n]{0,60}? in de[mr]/u,
  tellThem: /(?:übersetze?) \p{L}+|(?:schreibe?|sage?) (?:meine[rmn]|ihm|ihr|ihnen)/u,

  toldYou:
    /ich (?:dir|ihnen) (?:\p{L}+ ){0,5}(?:gegeben|gesagt|geschickt|erzählt|geschrieben|genannt|gezeigt) hab\p{L}*|wir (?:\p{L}+ ){0,4}(?:gesprochen|besprochen|geredet)/u,
  keptHere: /ich (?:\p{L}+ ){0,5}(?:gesagt|gespeichert|geschrieben|notiert|erwähnt) hab\p{L}*|überall/u,
  onWeb: /netz/u,

  livesIn: /(?:wohnt?e?|lebt?e?) (?:jetzt )?in /u,
  hasBirthday: /(?:hat|ist) am .{3,20} (?:geburtstag|geboren)/u,
  isAged: /ist \d+(?: jahre alt)?$/u,
  isMarried: /ist (?:verheiratet|ledig|geschieden|verlobt|verwitwet)/u,
  likes: /(?:mag|liebt|hasst) (?:jetzt |keine?n? )?(.+)/u,
  worksAs: /arbeitet (?:jetzt )?als /u,
  isOrWorks: /ist|arbeitet/u,
  usualVerbs: /wohnt|wohnen|lebt|leben|arbeitet|mag|hat|heißt/u,
  besideUser: /der|die|des|nutzer(?:s|in)?|eine?|und/u,
  ofHomes: /\bbin in|wohn|leb|zieh|zog|haus|daheim|zuhause|hier|\baus\b/u,
  forgets: /vergiss|lösche?/u,
  allOfMe: /alles|über mich/u,
  withSomebody: /mit|bei/u,
  ofSomeone: /von/u,

  aContract: /vertrag/u,
  anInvoice: /rechnung/u,
  aForm: /formular|antrag/u,
  aLetter: /brief|anschreiben/u,
  aCv: /lebenslauf/u,
  anOffer: /angebot/u,
  aReceipt: /quittung|beleg/u,
  aReport: /bericht/u,
  aScan: /gescannt/u,
  aGift: /geschenk/u,
  aMother: /mama|mutter|mutti/u,
  aFather: /papa|vater|vati/u,
  aGrandma: /oma|grossmutter/u,
  aGrandpa: /opa|grossvater/u,
  aChild: /kinder/u,
  aDoctor: /arzt/u,
  aDentist: /zahnarzt/u,
  aVet: /tierarzt/u,
  aHairdresser: /friseur|haarschnitt/u,
  aCall: /anrufen|telefonieren/u,
  aTrip: /reise|urlaub|ferien/u,
  aBirthday: /geburtstag/u,
  aDinner: /abendessen/u,
  aLunch: /mittagessen/u,
  aBreakfast: /frühstück/u,
  groceries: /einkauf|einkaufen/u,
  aCar: /auto/u,
  aBike: /fahrrad/u,
  aFlat: /wohnung/u,
  aRent: /miete/u,
  rubbish: /müll/u,
  aSchool: /schule/u,
  aGym: /fitnessstudio/u,
  anExam: /prüfung|klausur/u,
  aTicket: /fahrkarte/u,
  wifi: /wlan/u,
  aPassword: /passwort|kennwort/u,
  aFilm: /kino/u,
  aMedicine: /medikamente|tabletten/u,

  lasts:
    /\p{L}*(?:allergi|unverträglichkeit)\p{L}*|geburtstag\p{L}*|schwanger\p{L}*|verheiratet|heiratet|geschieden|liebt|hasst|mag kein\p{L}*|hei(?:ß|ss)t|arbeitet/u,
  ofLife:
    /(?:wird|ist|sind)\s\d+\s(?:\p{L}+\s)?(?:tage|wochen|monate|jahre)|wird\s\d+(?![\p{L}\d:.,]|\s?(?:uhr|[ap]m|°))/u,
  asksName: /wie hei(?:ß|ss)e? ich|mein(?:en)? name|wer bin ich/u,
  reviews: /überfällig\p{L}*|arbeitspensum|(?:et)?was vergessen/u,
  hasCome: /ist da|sind da|angekommen/u,
  forMe: /für mich/u,
  onYou: /für dich/u,
  oneMore: /noch (?:eine?[nsr]?|1)/u,
  notThat: /nicht|statt/u,
  theFirst: /erste[nrs]?/u,
  corrects: /doch(?: nur)?(?=\s+\d)|nein|nee|ne(?=,|\s+\d)|quatsch|korrektur|ich meint?e|ähm?(?=,?\s+\d)/u,
  ofBody: /blutzucker|blutdruck|gewicht|temperatur|fieber|puls|größe/u,

  overThere: /dort/u,
  here: /hier|bei (?:uns|euch|mir)/u,
  atHome: /zu ?hause|daheim/u,
  or: /oder/u,
  theSun: /(?:ist die|(?<!in )der) sonne/u,
  oughtToBe: /(?:soll(?:te)?|muss) (?:es|das|der|die|eine?)/u,
  atWhich: /(?:bei|auf|mit) (?:welche[rnms]?|wie ?viele?n?)/u,
  heat: /temperatur(?:en)?|heiß|grad/u,
  whatHour: /wie/u,
  untilDay: /bis|ab|von|zwischen/u,
  looksLike: /wie .+ aussieh(?:t|en)|wie sieh(?:t|en) .+ aus/u,
  ofLyrics: /text/u,
  ofPictures: /foto|bild/u,
  madeBy: /von/u,
  toDownload: /downloade|herunterladen/u,
  thorough: /gründlich|mit quellen/u,
  asksNews:
    /hat .* (?:gestern|heute) gewonnen|was ist (?:heute|gestern) passiert|wann spiel(?:t|en)(?= )|(?:wann|bis wann|wie lange|um wie viel uhr) (?:(?:schließ|öffn|sperr)(?:e?t|en)|(?:macht|hat|haben|machen) .*(?:zu|auf|offen|geöffnet)[\s?]*$)/u,
  newsTopic: /nachrichten|schlagzeilen|kinoprogramm\p{L}*|öffnungszeiten|fahrplan|spielstand/u,
  mood: /gute|schlechte|tolle/u,

  // “The wedding is on the 12th, I need the dress before”
  sooner: /vorher|davor|zuvor|vor/u,

  invitesHer: /lade? (?:sie|ihn|beide|alle)(?: \p{L}+)? ein|(?:sie|ihn|beide|alle) ein(?:zu)?laden/u,
  invites: /einlad\p{L}*|laden?|lad/u,

  limits: /vor|nach|bis|seit|ältere[nr]?|neuere[nr]?|über|unter|mehr als|weniger als|nur|ersten?/u,
  noLonger: /(?:nicht|nichts|nie|keine?[nmrs]?)(?: \p{L}+){0,4} mehr/u,
  restsTillThen:
    /(?:fällt|fallen)(?: \p{L}+){0,4} (?:aus|flach)|entf(?:ällt|allen)|pausier(?:t|en)|(?:macht|machen|haben|hat)(?: \p{L}+){0,4} (?:pause|ferien|frei)|keine? \p{L}+ (?:über|bis|vor)/u,
  inOrderTo: /um (?=[^,;.]* zu )/u,
  mayBeLate:
    /landet|landen|landung|kommt|kommen|ankommt|ankommen|ankunft|abflug|abfahrt|fährt|\p{L}*(?:flug|flieger|zug|bus|fähre)/u,
  willDo: /(?:hol|kauf|nehm|mach|zahl|bezahl|besorg|bestell|fahr|geh)e? (?:ich|wir)/u,
  isToCome: /(?:gibt|bringt|zahlt) (?:er|sie)|kommt|kommen|fällig|soll(?:en|te|ten)?|wird|werden/u,
  concedes: /nicht,? dass/u,
  sighs: /ach|oh|ah+|hm+|puh|boah|uff|naja|tja|haha(?:ha)*/u,
  onlyIf: /(?:nur |aber )?(?:wenn|falls)/u,
  asksOfWording:
    /wie sagt man|was heißt|ist das so richtig|(?:kannst du )?(?:prüf|korrigier)e? mein (?:deutsch|englisch|französisch|spanisch|italienisch)/u,
  praisesYou: /du bist (?:eine?|der|die|so|echt|wirklich|einfach|zu) \p{L}+(?: \p{L}+)?/u,
  hadOrGiven: /bekommen|gekriegt|genommen|gegeben|gehabt/u,
  hasBeen: /(?:ich )?(?:war|bin|hab(?:e)?)(?: ich)?/u,
  atMeal: /(?:zum|zu) (?:frühstück|mittag(?:essen)?|abend(?:essen|brot))/u,
  dayOrPart: /tag|(?:vor|nach)?mittag|morgen|abend|nacht|woche(?:nende)?|zeit/u,
  notEach: /nicht (?:jede[nsmr]?|immer|wöchentlich|täglich)|nur (?:ein ?mal|einmalig)/u,
  gaveBack: /zurück(?:gegeben|gebracht|geschickt|gezahlt|bezahlt)|umgetauscht|erstattet/u,

  passesOn: /was (?:sie|er) (?:(?:da|gerade|mir) )?(?:sagt|schreibt|geschrieben hat|gesagt hat)/u,

  itsText: /dass/u,
  ofLetters:
    /freue[n]? (?:mich|uns) (?:sehr )?(?:auf|von ihnen|über)|für rückfragen|bei fragen|zur verfügung|geben sie (?:mir|uns) (?:bitte )?bescheid|hoffe,? (?:es geht|dir geht|ihnen geht)|anbei|im anhang|bezug auf ihr|melden sie sich/u,
  thinksAgain: /nein|nee|sorry|warte(?: mal)?|ich meine?|quatsch|äh|ach nein|doch lieber|stimmt nicht/u,
  turnsToAsk:
    /(?:was|wie|wann|wo|warum|wieso|womit)(?: (?!(?:ich|du|er|sie|es|wir|ihr|man|die|der|das|den|dem|in|ein\p{L}*|mein\p{L}*) )\p{L}+){0,2} (?:ist|sind|war|kann|können|muss|müssen|soll|sollte|darf|gibt|geht|kostet|kocht?|koche|macht?|mache|brauche?|braucht|hat|heißt|dauert|wird|hält|halten|passt) \p{L}+|ist das (?:schlimm|gut|normal|viel|ok|okay|in ordnung|richtig|teuer|gefährlich)|(?:kannst|könntest|würdest|weißt) du (?:mir|ihm|ihr|uns|was|wie|noch|mal)|(?<!(?:ich|zu|muss|will) )(?:schreib|formulier)e? (?:\p{L}+ eine?n?|mir|ihm|ihr|ihnen|uns|eine?n?)/u,
  wantsNod: /(?:gelle?|echt|wirklich|verstanden|nicht wahr)/u,
  couldWe: /(?:können|könnten) wir (?:das|es|ihn|sie|die) [^?.!]{0,40}(?:machen|ändern|verschieben|verlegen)/u,

  forTheNight: /(?:ins|im) bett|gute? nacht/u,
  thisWeek: /diese woche/u,
  sleepsNow:
    /hinlegen|(?:leg|lege) mich(?: \p{L}+)? hin|(?:jetzt|mal|kurz|bisschen) schlafen|(?:mittags|nacht)schlaf|nickerchen|(?:von|nach) der nacht(?:schicht|wache)?|aus dem nachtdienst/u,
  calledOff:
    /abgesagt|sagt (?:\p{L}+ )?ab|abgeblasen|(?:fällt|fallen|fiel) (?:\p{L}+ ){0,2}(?:aus|flach|weg)|ausgefallen|entfällt|findet (?:\p{L}+ )?nicht statt/u,
  newProject: /(?:lege?|mache?|erstelle?|eröffne)(?: (?:mir|uns|bitte|mal))*(?: ein)?(?: neues)? projekt/u,
  notNeeded:
    /(?:doch )?(?:nicht (?:mehr )?nötig|unnötig)|brauch(?:e|en|t|st)? (?:ich|wir|es|du)(?: (?:das|es|den|die))?(?: doch)? nicht(?: mehr)?|(?:das |es )?hat sich erledigt|lass mal/u,

  giftCards:
    /(?:(?:geschenk|guthaben)|(?:gift|steam|itunes|apple|google[ -]play|amazon|paysafe|xbox|playstation|psn|visa|prepaid)[ -]?)karten?|gutschein(?:e|karten?|codes?)?/u,
  atThatTime: /dann/u,
  partOfSum: /davon|darunter|inklusive/u,
  ofThatSum: /davon|darunter/u,

  leadsToAim: /fürs?|im|am|beim/u,
  gatherings: /treffen|telefonat/u,
  aimsTo: /ich werde|(?:ich )?(?:will|möchte|brauche?)/u,
  byThen: /bis/u,
  costsOf: /kosten/u,
  asExpense: /als (?:ausgaben?|einnahmen?|kosten)/u,
  afterThen: /nach(?: dem)?/u,
  untilThen: /bis(?: zum| einschließlich)?/u,
  todayAndTomorrow: /heute und morgen/u,
  // Of a number it makes a day: “lieber am 3.”
  leadsToDay: /am/u,

  really: /echte[nrs]?|wirklich/u,
  ofTrust: /sicher|seriös|echt|betrug|vertrauen\w*/u,
  ifOrWhen: /wenn|wann|falls|sobald/u,
  somePictures: /fotos?|bild(?:er)?/u,

  ofMine: /meine?[nmrs]?/u,

  whom: /ih[mn]|ihr|ihnen/u,

  mendsTime: /ach|eh|hm+|quatsch|besser|doch/u,

  asName: /als|unter/u,

  justThat: /(?:das|es|dies|sie|beides|dar?(?:an|auf|für|hin|über|von))(?: auch)?/u,

  oneOfThem: /ihr|ihm|ihn/u,

  allOfThese: /ihnen|sie/u,

  whoseItIs: /seine?[nmrs]?|ihre?[nmrs]?/u,

  above: /oben|obige/u,

  thisOrThe: /dies\p{L}*|das|den/u,

  endsInThat: /das|es/u,

  leadsToTopic: /für|über|von|vom|zu|zum|zur|mit|aus|wie|oben/u,

  courses: /kurs|vorlesung/u,

  forPurpose: /für/u,

  byAmount: /um/u,

  oneMoreOf: /noch|weitere/u,

  toTime: /auf|für/u,

  onSite: /(?:auf|bei|laut)(?: de[rm])?|im|beim/u,

  lateIn: /ende?|bis/u,

  shortMonths: /okt|dez/u,

  whoseList: /für|von/u,

  onDay: /am|im/u,

  lists: /(?:meinen?|allen?|den|die|unseren?|beiden?) (?:listen|zetteln?)/u,
  listApart: /(?:eigenen?|extra|separate|neue) (?:\p{L}+)?liste/u,

  toldToDo: /frage? (?:mich|uns)(?: nach| ?,?(?= (?:wie|ob|was ich)(?!\p{L})))/u,

  theReminders: /Erinnerung(?:en)?/u,
  theRoutines: /Routinen?/u,
  manyTasks: /Erinnerungen|Routinen|Aufgaben/u,
  aims: /lernen|laufen|lesen|sparen|abnehmen|schaffen|schreiben|aufhören|werden/u,
  saysOther:
    /lass mich|falsche?r?s?|nichts|in (?:einer|ner) (?:minute|sekunde)|ich hab(?:e|s)? mich (?:vertan|vertippt)|(?:(?:das )?sag(?:e|s)? ich|ich sag(?:e|s)?) (?:es |das )?(?:dir |euch )?(?:später|gleich|morgen)|(?:das )?weiß ich|(?:ich )?(?:weiß|hab)(?: ich)?(?: es)? (?:noch )?(?:nicht|vergessen|keine ahnung)|keine ahnung|entscheide? du|such du|(?:ich )?brauch\p{L}* (?:ich )?(?:es |das )?(?:nicht|doch nicht)|wie immer|doch lieber|eigentlich|warte?(?: kurz)?|(?:kannst|könntest) du|(?:sag|erzähl|zeig|gib|hilf)e? (?:mir|uns)|übersetz\p{L}*|erklär\p{L}*/u,
  yetToSay:
    /(?:mach|schreib|notier|nimm)e? (?:(?:dir|mir|mal|bitte|kurz|schnell|eben|eine?|ne|neue) )*(?:notiz|(?:et)?was(?: auf)?)(?: bitte)?/u,
}
