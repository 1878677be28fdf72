/*
 * Gives the French wordings by which an order is understood, one regular expression for each
 * meaning. The keys are shared between languages, so that code such as `pointing.ts` asks for a
 * meaning and names no language. What a key stands for decides how a word is read: “sur” is listed
 * under `over`, `outOf`, `spentAt` and `besideCount` alike. The expressions keep no state, as none
 * has the g flag.
 */
import type { Patterns } from '#wishes/patterns'

/**
 * None of these marks where a word begins or ends: on its own, /et/ is also found within “cette”,
 * so whoever uses one has to set the bounds. Capitals and missing accents don't match either, and
 * “depense” is not “dépense”. `logThat` stops before an apostrophe: of “note qu'il pleut” it takes
 * “note qu”. `hoursAhead` allows a word on either side, as in “3 prochaines heures” and
 * “prochaines 24 heures”. The u flag is what makes \p{L} mean a letter.
 */
export const fr: Patterns = {
  passwords: /mots de passe/u,
  password: /mot de passe/u,
  digits: /chiffres?/u,
  letters: /lettres/u,
  signs: /caractères/u,
  capitals: /majuscules/u,
  smallLetters: /minuscules/u,
  symbols: /symboles?/u,
  long: /de long/u,
  lengthOf: /longueur(?: de|:)?/u,
  without: /sans/u,
  only: /seulement/u,

  loudly: /à voix haute|à haute voix/u,
  andReadIt: /,? et (?:lis|dis)-le(?:-moi)?(?: (?:à voix haute|à haute voix))?/u,
  sayIt: /dis-le(?:-moi)? (?:à voix haute|à haute voix)/u,
  spokenReminder: /rappel (?:vocal|parlé)/u,
  speaks: /lire|dire|chanter/u,
  toDo: /de|que/u,
  chat: /chat|discussion/u,
  inMy: /dans (?:le |la |mon |ma )?/u,
  doneThere: /écri\p{L}*|répond\p{L}*|demand\p{L}*/u,

  logIt: /notez?-le|enregistre-le|(?:note|enregistre) ça/u,
  logs: /dépense|enregistre/u,
  logThat: /(?:note|enregistre)[,:]? qu(?:e|(?='))/u,
  progress: /progrès/u,
  theOrMy: /les?|la|mes|mon|ma/u,
  andAHalf: /et demie?/u,
  over: /sur/u,
  setsOf: /séries de/u,
  outOf: /sur/u,
  night: /nuit/u,
  beforeOrAfter: /après|avant/u,
  bought: /acheté?e?s?/u,
  costs: /coûtent?|coûté/u,
  forPrice: /pour|à/u,
  spentOn: /pour|en|de/u,
  spentAt: /sur|chez/u,
  of: /de/u,
  and: /et/u,
  besideCount: /crois|pense|j'ai|je|suis|pour|hier|sur|fait|mis|mettre/u,

  asksOfLog: /combien|quelle distance|(?:quand|qu')\s?est-ce que j'ai/u,
  ofMe: /j'ai|je|mon|ma|mes/u,
  advice: /devrais|dois|peux|faut/u,
  spans: /jours|semaines|mois/u,
  average: /moyenne/u,
  besideQuestion: /argent|tout|alors|nuit|depuis/u,

  kin: /fils|fille|frère|sœur|soeur|mari|femme|copain|copine|neveu|nièce|petit-fils|petite-fille|chatte|chien(?:ne)?|voisine?/u,
  otherLiving: /bébé|maman|mère|père|tante|oncle|amie?|chef|chat/u,

  upright: /format portrait|pour (?:mon |le )?(?:téléphone|portable)/u,
  uprightAlone: /verticale?/u,
  wide: /format paysage|plus large/u,
  wideAlone: /horizontale?/u,
  square: /carrée?/u,
  media: /photos?|images?/u,
  pictures: /dessins|images|photos/u,
  from: /de|avec/u,

  hoursAhead: /(?:[\p{L}\d]+ )?prochaines (?:[\p{L}\d]+ )?heures/u,
  daysAhead: /prévisions?|jours|reste de la semaine/u,
  now: /maintenant|en ce moment/u,

  howFar:
    /(?:(?:tu )?en es[- ]tu où|où (?:en es[- ]tu|en est (?:l['’]appli|le site|la page|le projet|le jeu)|ça en est)|tu en es où|ça en est où|c['’]est (?:bientôt |presque |déjà )?(?:fini|prêt|terminé)|(?:tu as|as[- ]tu) (?:fini|terminé)|(?:c['’]est )?pour bientôt|(?:il reste )?combien de temps(?: encore)?)/u,

  calls: /non|attends|pardon/u,
  undo: /annuler?(?: (?:ça|tout(?: ça)?))?/u,
  bringBack: /remets-l[ea]|rétablis-l[ea]/u,

  mailAbout: /(?:mails?|messages?) à propos de/u,

  onPage: /(?:sur|dans|à) (?:\p{L}+ ){0,2}(?:page|site|écran)/u,
  makesFile: /crée|ajoute|nouveau|écris/u,

  textToCome:
    /(?:textes?|contenu|message|notes|article|brouillon|recette|liste|poème|lettre) que je (?:vais (?:te |t'|vous )?(?:donner|envoyer|coller|écrire|dicter)|(?:te |t'|vous )?(?:donnerai|enverrai|collerai|écrirai))/u,
  dear: /ch(?:er|ère)s?|bonjour/u,
}
