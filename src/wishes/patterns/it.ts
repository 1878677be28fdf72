/*
 * Gives the Italian wordings for the meanings that `Patterns` names, from passwords and spending
 * to pictures and files. A language may leave keys out, so an entry is added only where Italian
 * has words for it. One word can serve several meanings: “prima” is found by `beforeOrAfter`,
 * `goesFirst` and `firstComes`, and the key that is asked for decides.
 */
import type { Patterns } from '#wishes/patterns'

/**
 * Order matters between alternatives that begin alike. `theOrMy` has “il mio” before “il”, or a
 * match without bounds would stop at “il”. In `costs`, “costato” first yields “costa”, and the
 * whole word only once a bound behind it forces the search on. Bounds are needed for `now` as
 * well, since “ora” is also the end of “ancora”. `inThe` takes “nel”, “nella” and “nell'”, with a
 * straight or a curved apostrophe. `textToCome` reads “testo che ti manderò” and “ricetta che sto
 * per incollare”, but not “mandero” without its accent.
 */
export const it: Patterns = {
  digits: /numeri|cifre/u,
  letters: /lettere/u,
  signs: /caratteri/u,
  capitals: /maiuscole/u,
  smallLetters: /minuscole/u,
  symbols: /simboli/u,
  lengthOf: /lunghezza(?: di|:)?/u,
  couple: /un paio di/u,
  without: /senza/u,
  only: /solo/u,

  loudly: /ad alta voce/u,
  andReadIt: /,? e (?:leggimelo|leggilo|dimmelo|dillo)(?: ad alta voce)?/u,
  sayIt: /(?:dimmelo|dillo) ad alta voce/u,
  spokenReminder: /promemoria (?:vocale|parlato)/u,
  speaks: /leggere|cantare/u,
  toDo: /di|da/u,
  chat: /chat|conversazione/u,
  inMy: /nella (?:mia )?/u,
  doneThere: /scriv\p{L}*|chied\p{L}*/u,

  logIt: /segnalo|annotalo|registralo/u,
  logs: /registra/u,
  logThat: /(?:segna|annota|registra)[,:]? che/u,
  progress: /progressi/u,
  theOrMy: /il mio|il|la|le|i|gli/u,
  andAHalf: /e mezza/u,
  over: /su|per/u,
  outOf: /su/u,
  night: /notte/u,
  beforeOrAfter: /dopo|prima/u,
  bought: /comprat[oaie]/u,
  costs: /costan?o?|costat[oaie]/u,
  forPrice: /per|a/u,
  spentOn: /per|di/u,
  of: /di/u,
  and: /e/u,
  besideCount: /credo|penso|ho|per|ieri/u,

  asksOfLog: /quant[oiae]/u,
  ofMe: /ho|mi[oa]/u,
  advice: /dovrei|posso|devo/u,
  spans: /giorni|settimane|mesi/u,
  besideQuestion: /soldi|tutto|allora|notte/u,

  kin: /figli[oa]|fratello|sorella|marito|moglie|nipote|gatt[oa]|cane|vicin[oa]/u,
  otherLiving: /bimb[oa]|mamma|papà|madre|padre|nonn[oa]|zi[oa]|amic[oa]|capo/u,

  upright: /formato (?:ritratto|verticale)|per il (?:telefono|cellulare)/u,
  uprightAlone: /verticale/u,
  wide: /più largo/u,
  wideAlone: /orizzontale/u,
  square: /quadrat[oa]/u,
  media: /foto|immagine/u,
  pictures: /immagini|foto|disegni/u,
  from: /di|da|con/u,

  hoursAhead: /prossime (?:[\p{L}\d]+ )?ore/u,
  daysAhead: /previsioni|giorni|fine settimana|resto della settimana/u,
  now: /adesso|ora/u,

  howFar:
    /(?:a che punto (?:sei|siamo|è)|come (?:va|procede)|hai (?:finito|terminato)|(?:è )?(?:già )?(?:pront[oa]|finit[oa])|quanto (?:manca|ci vuole)|manca molto)(?: (?:già|ancora))?/u,

  calls: /aspetta|scusa/u,
  undo: /annulla(?:lo)?(?: tutto)?/u,
  bringBack: /rimettil[oa]|ripristinal[oa]/u,

  sentBy: /da/u,
  mailAbout: /(?:mails?|messaggio?) su/u,

  onPage: /(?:nella|sulla|alla|a) (?:\p{L}+ ){0,2}(?:pagina|sito|schermo)/u,
  makesFile: /aggiungi|nuovo|scrivi|crea/u,

  textToCome:
    /(?:test[oi]|contenuto|messaggio|appunti|articolo|bozza|ricetta|lista|poesia|lettera) che (?:ti )?(?:darò|manderò|invierò|incollerò|scriverò|sto per (?:darti|mandarti|inviarti|incollare|scrivere))/u,
  dear: /car[aoie]|ciao/u,

  theFile: /il|l[aoe]|l['’]|mi[oa]|[nd]?ell[ao'’]/u,
  aNew: /un[oa]?/u,
  exceptFile: /tranne|senza/u,
  inThe: /nell?[ao'’]?/u,
  allOfThem: /quest[ei]|tutt[ei]|entramb[ei]|[ie] (?:due|tre)/u,
  goesFirst: /(?:va )?(?:per )?prim[ao]/u,
  goesLast: /(?:va )?(?:(?:per|alla) )?(?:ultim[ao]|fine)/u,
  firstComes: /prima/u,
  appends: /aggiung\p{L}*|accoda\p{L}*/u,
  toIt: /alla?/u,
  behindIt: /dopo/u,
  photo: /foto|immagine/u,
}
