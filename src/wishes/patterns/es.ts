/*
 * Supplies the Spanish vocabulary for recognising requests as a table of regular expressions, one
 * per notion, from passwords and log entries to mail and web pages. The table holds data only, and
 * the imported type fixes which keys it must have. No expression has a global or sticky flag, so
 * matching keeps no position between uses and the shared object can be reused in any order.
 * Matching is case-sensitive here: `crea` does not match "Crea".
 */
import type { Patterns } from '#wishes/patterns'

/**
 * No entry carries anchors or word boundaries, so tested alone `sin` also matches inside "sino".
 * Entries overlap too: "contraseñas" satisfies both `passwords` and `password`, so telling plural
 * from singular means trying the plural first. Alternatives are tried left to right: `theOrMy` on
 * "las" stops at "la" unless a longer pattern around it forces backtracking. Many alternations are
 * bare at top level, so joining an entry's source into a larger expression needs a group around
 * it. Groups here are non-capturing, which leaves capture numbering unchanged. The `u` flag is
 * required for `\p{L}`, as in `onPage`, which allows up to two words before the noun: "en la nueva
 * página" matches.
 */
export const es: Patterns = {
  passwords: /contraseñas/u,
  password: /contraseña/u,
  digits: /números?|dígitos?|cifras?/u,
  letters: /letras/u,
  signs: /caracteres/u,
  capitals: /mayúsculas/u,
  smallLetters: /minúsculas/u,
  symbols: /s[ií]mbolos?/u,
  long: /largo|de largo/u,
  lengthOf: /longitud(?: de|:)?/u,
  couple: /un par de/u,
  without: /sin/u,
  only: /s[oó]lo/u,

  loudly: /en voz alta/u,
  andReadIt: /,? y (?:léemelo|léelo|dímelo|dilo)(?: en voz alta)?/u,
  sayIt: /(?:dímelo|dilo) en voz alta/u,
  spokenReminder: /recordatorio (?:hablado|de voz)/u,
  speaks: /leer?|lea|cantar/u,
  toDo: /de|que/u,
  chat: /chat|conversación/u,
  inMy: /en (?:el |la |mi )?/u,
  doneThere: /escrib\p{L}*|pregunt\p{L}*/u,

  logIt: /an[oó]talo|ap[uú]ntalo|reg[ií]stralo|toma nota/u,
  logs: /gasto|registra|anota|apunta/u,
  logThat: /(?:apunta|anota|registra)[,:]? que/u,
  progress: /progreso/u,
  theOrMy: /el|la|los|las|mis?/u,
  andAHalf: /y media/u,
  over: /sobre|por/u,
  setsOf: /series de/u,
  outOf: /de/u,
  night: /anoche/u,
  beforeOrAfter: /después|antes/u,
  bought: /compr(?:é|ado|amos)/u,
  costs: /cuestan?|cost[oó]|costado/u,
  forPrice: /por|a/u,
  spentOn: /en|de|por|para/u,
  of: /de/u,
  and: /y/u,
  besideCount: /creo|he|yo|me|en|del?|con|ayer|hoy|la|los|las|hecho/u,

  asksOfLog: /cu[aá]nt[oa]s?|cuándo fue la última vez|qué gasté|qué distancia/u,
  ofMe: /yo|he|mi/u,
  advice: /debería|debo|puedo|necesito|si/u,
  spans: /días|semanas|meses/u,
  average: /promedio/u,
  besideQuestion: /dinero|todo|entonces|noche/u,

  kin: /hij[oa]|herman[oa]|marido|mujer|novi[oa]|sobrin[oa]|prim[oa]|niet[oa]|gat[oa]|perr[oa]|vecin[oa]|jef[ea]/u,
  otherLiving: /bebé|mamá|papá|madre|padre|espos[oa]|abuel[oa]|tí[oa]|amig[oa]/u,

  upright: /formato (?:retrato|vertical)|para (?:el|mi) (?:móvil|celular)|en vertical/u,
  wide: /apaisad[oa]|más anch[oa]/u,
  wideAlone: /horizontal/u,
  square: /cuadrad[oa]/u,
  media: /fotos?|imagen/u,
  pictures: /imágenes|dibujos|fotos/u,
  from: /de|con/u,

  hoursAhead: /próximas (?:[\p{L}\d]+ )?horas/u,
  daysAhead: /pronóstico|días|fin de semana|resto de la semana/u,
  now: /ahora|actualmente/u,

  howFar:
    /(?:cómo (?:va|vas)|cuánto (?:falta|te falta|queda|tarda)|(?:ya )?(?:está|has|estás) (?:list[oa]|terminad[oa]|terminado|acabado)|ya está|por dónde vas|falta mucho)(?: (?:ya|todavía|aún))?/u,

  calls: /ay|espera|perdón/u,
  undo: /deshaz(?:lo(?: todo)?| (?:eso|todo))|deshacer(?:lo)?(?: todo)?/u,
  bringBack: /recupéralo|vuelve a ponerlo/u,
  undoChange: /deshaz (?:el )?(?:último )?cambio/u,

  sentBy: /del?/u,
  noSender: /ahora|nuev|correo|mensaje/u,
  titles: /señora?/u,
  mailAbout: /(?:mails?|correos?|mensajes?|algo) sobre/u,

  thatOf: /l[oa]s? del?/u,

  onPage: /(?:en|a) (?:\p{L}+ ){0,2}(?:página|web|sitio|pantalla)/u,
  makesFile: /crea|añade|nuevo|escribe/u,

  textToCome:
    /(?:textos?|contenido|mensaje|notas|artículo|borrador|receta|lista|poema|carta) que (?:te )?(?:voy a (?:dar|enviar|mandar|pasar|pegar|escribir)(?:te)?|daré|enviaré|mandaré|pasaré|pegaré|escribiré)/u,
  dear: /querid[ao]s?|estimad[ao]s?|hola/u,
}
