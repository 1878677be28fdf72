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
  only: /nur|aus/u,

  loudly: /laut/u,
  spoken: /gesprochen/u,
  andReadIt:
    /,? und (?:lass|lasse) (?:es|das|sie)(?: mir)?(?: laut)? vorlesen|(?:,|,? und) (?:bitte )?(?:lies|sag|sprich)(?: es| das| sie)?(?: mir)?(?: bitte)? (?:laut vor|laut|vor)|(?:,|,? und) (?:es |das )?(?:mir )?(?:bitte )?(?:laut )?vorlesen/u,
  sayIt: /(?:bitte )?(?:sag|lies|sprich) (?:es|das)(?: mir)? laut/u,
  spokenReminder: /gesprochene erinnerung/u,
  speaks: /\p{L}*les(?:en|e|t)|sing\p{L}*|sag\p{L}*|sprech\p{L}*|üben/u,
  toDo: /an|ans|daran/u,
  chat: /chat|gespräch|unterhaltung/u,
  inMy: /(?:im|in de[rn]|in meine[mnr]) /u,
  called: /namens/u,
  doneThere: /schreib\p{L}*|antwort\p{L}*|frag\p{L}*|schau\p{L}*/u,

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
  costs: /kostet?n?|gekostet|kosten/u,
  forPrice: /für/u,
  forPriceBefore: /für|um/u,
  spentOn: /für|fürs/u,
  spentAt: /in|mit|bei/u,
  of: /von/u,
  and: /und/u,
  besideCount:
    /glaube|denke|schätze|bin|habe?|war|hatte|für|von|auf|beim|zu|und|noch|wieder|gestern|vorgestern|fürs|ums|aufs|ans|ins|übers|zum|zur|gefahren|gegangen|gemacht|geschafft|gab|es|mal/u,

  asksOfLog:
    /wie (?:weit|viele?|lange|oft|schwer|hoch|ist mein)|wieviele?|wann (?:bin|habe) ich zuletzt|(?:bin|habe) ich|was habe? ich|was wiege/u,
  ofMe: /ich|meine?/u,
  advice: /sollte?|kann|könnte|muss|darf|würde|wenn/u,
  spans: /tagen?|wochen?|monaten?/u,
  most: /(?:längst|weitest|höchst|teuerst)e[nrs]?/u,
  average: /durchschnitt\p{L}*|im schnitt/u,
  besideQuestion: /schnitt|geld|insgesamt|dann|denn|letzten?|nacht|seit|zwischen/u,

  kin: /sohn|tochter|bruder|schwester|mann|frau|freund(?:in)?|neffen?|nichte|enkel(?:in)?|kater|katze|hund|nachbar(?:in)?|chefin/u,
  otherLiving: /partnerin|mutter|vater|mama|papa|eltern|kind|kinder|oma|opa|tante|onkel|kolleg(?:e|in)|chef|pferd/u,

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

  howFar:
    /(?:wie weit (?:bist du|ist (?:es|das|(?:das|die) (?:app|seite|website|webseite|projekt|spiel)))|(?:bist du|ist (?:es|das|(?:das|die) (?:app|seite|website|webseite|projekt|spiel)))(?: schon| bald| endlich)? (?:fertig|soweit|so weit)|(?:schon )?fertig|wie lange (?:dauert (?:es|das)|brauchst du|noch)|stand|wie steht(?:'s|’s| es))(?: (?:schon|noch|jetzt|damit|inzwischen))*/u,

  calls: /nein|nee|ach|ups|halt|warte|moment|doch/u,
  undo: /(?:mach|mache|nimm) (?:das|es|ihn|sie|alles|beides)(?: alles)?(?: (?:auch|wieder))? (?:rückgängig|zurück)|(?:alles )?rückgängig(?: machen)?/u,
  bringBack: /(?:hole?|stelle?) (?:das|es|ihn|sie) (?:wieder )?(?:zurück|her)/u,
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
}
