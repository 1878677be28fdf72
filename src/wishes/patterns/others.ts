import type { Patterns } from '#wishes/patterns'

/** A few words of languages of which nothing else is known here. */
export const others: Patterns = {
  logIt: /запиши|기록해 ?(?:줘|주세요)/u,
  spentOn: /aan|voor/u,
  besideCount: /я/u,
  asksOfLog: /сколько/u,
  ofMe: /я/u,

  withoutThing: /deel/u,

  keepGoing: /계속(?:해)?/u,
  aboutNews: /nieuws|뉴스|новости/u,
  weekend: /in het weekend/u,

  theUser: /de gebruiker|użytkownik|kullanıcı|användaren|사용자/u,
  i: /ik|jag|jeg/u,
  me: /wij|나는|저는/u,
  iDo: /jestem|mam|mogę|muszę|biorę|mieszkam|pracuję/u,
  my: /mijn|onze|mój|moj(?:a|ą|ego|ej)|min(?= (?:adress|telefon|mobil|list))|mitt|내|제/u,

  livesIn: /woont? (?:nu )?in /u,
  ofHomes: /woon/u,

  titles: /mevrouw|mevr|meneer|dhr|pani|pana|panu|fru/u,

  whom: /hem|haar|ham|hende|honom|henne|niego|nim|niej|nią|jego|jej|ему|ей|его|её|ним|ней/u,

  lists: /(?:mijn|alle|onze) lijst(?:en|jes)|(?:moich|wszystkich|moje|wszystkie) list(?:ach|y)/u,

  calledOff:
    /afgezegd|afgelast|zegt (?:\p{L}+ )?af|gaat (?:\p{L}+ )?niet door|vervalt|odpada|aflyst|odwoł(?:ał[aoi]?|ane|any)|inställ[td]|avbokat?|ställt in/u,

  justThat: /o tym|om det|(?:daar|er|hier)(?:aan|naar|over|voor)|allebei|jedno i drugie|båda(?: två)?|ikisini(?: de)?/u,
  atThatTime: /atunci|wtedy|silloin|akkor|tehdy|o zaman|тогда|тоді|τότε|そのとき|그때/u,

  afterThen: /na|efter|etter|po|после|після|sonra/u,

  // Somebody who orders that begins with it.
  heard:
    /schreef|schrijft|zei|zegt|vertelde|belde|appte|mailde|napisał[aoi]?|pisze|powiedział[aoi]?|dzwonił[aoi]?|skrev|skriver|sade|sagde|ringde|ringte|yazdı|yazmış|söyledi|dedi|aradı|napsal[aoi]?|řekl[aoi]?|volal[aoi]?|írta|írja|mondta|hívott|kirjoitti|sanoi|soitti|a (?:scris|spus|sunat)|написал[аи]?|пишет|сказал[аи]?|прислал[аи]?|(?:по)?звонил[аи]?|написа(?:в|ла)|сказа(?:в|ла)|έγραψε|έστειλε|είπε|λέει|τηλεφώνησε|(?<=[^ ] )(?:nhắn|bảo|nói|viết|báo)|bilang|menulis|menelepon|문자했[^ ]*|말했[^ ]*|연락(?:이|을|했|왔)[^ ]*|כתבה?|אמרה?|התקשרה?|ने (?:लिखा|कहा|बताया)/u,

  andElsewhere: /en|och|og/u,
  andToDo: /en(?= (?:ook )?om )/u,

  theReminders: /herinneringen?|przypomnieni[ae]|påminnelser(?:na)?|hatırlatıcı(?:lar)?|напоминания|알림/u,

  saysOther:
    /(?:ik )?(?:zeg|vertel) (?:ik )?(?:het |dat )?(?:je )?(?:later|straks|morgen)|(?:ik )?weet (?:ik )?(?:het )?(?:nog )?niet|geen idee|kies jij|zoals altijd|eigenlijk|(?:kun|kan|kunt) (?:je|jij|u)|(?:vertel|help|geef) (?:me|mij|ons)|vertaal|leg uit/u,

  yetToSay:
    /(?:maak|schrijf|neem)(?: \p{L}+){0,2} (?:notitie|iets op)|noteer (?:even |eens )?iets|(?:zrób|zapisz|zanotuj)(?: mi)? (?:notatkę|coś)|(?:gör|skriv|ta)(?: \p{L}+){0,2} (?:anteckning|notering|något)(?: åt mig)?/u,
}
