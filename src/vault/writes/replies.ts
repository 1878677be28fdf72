/*
 * Holds the sentences said around a change at a connected service, in English and six other
 * languages, and picks the set that fits a conversation. The English table sets the shape that the
 * translations must follow, so callers can use whichever set they get in the same way.
 * writeRepliesTo finds the language, takes its table or else the English one, and adds two
 * functions bound to that choice: one for card phrases, one that turns a failure code and a detail
 * into a sentence. Nothing is sent or changed here; the results are plain strings and functions
 * that build them.
 */
import { appNames } from '#rules/app-names'
import { tellingOf, tongueOf } from '#rules/language/languages'
import { cut, textOf } from '#rules/text'
import { phraseIn } from '#vault/writes/phrases'

/**
 * This has to stand above the tables: the translated failure sentences read it while the module
 * loads, whereas the `off` functions read it only when called. It ends without a stop so that a
 * sentence can go on with an arrow and the service's name.
 */
const settings = `Settings → ${appNames.services}`

/** Why a service has not done it, by its code. `said` is what the service told of it, in brackets. */
type Failures = Readonly<Record<string, string>>

/** What is said of a change at a connected service, before it and after. */
const english = {
  // The change comes first here, so it should be a phrase that can open a sentence: "Add a
  // comment" and "Vercel" give "Add a comment on Vercel?".
  ask: (change: string, service: string) => `${change} on ${service}?`,
  eachTime: 'This asks every time — nothing is saved for later.',
  yes: 'Do it',
  no: 'Don’t',
  notDone: 'Not done — nothing was changed.',
  // The change now stands after a dash in mid-sentence, so its capital is taken away: "Add a
  // comment" becomes "Done — add a comment in …". The lowering covers the entire phrase, not just
  // its first letter. The target is left as it was passed.
  done: (change: string, target: string) => `Done — ${change.toLowerCase()} in ${target}.`,
  // An empty service name is allowed, for an order that names none; the `||` then puts "that
  // service" in its place.
  unknown: (service: string) =>
    `I cannot do that change on ${service || 'that service'} yet — tell me what you want in plain words and I will say whether it is possible.`,
  // The service's name is used twice, once as the owner of the permission and once as the last
  // step of the path through Settings, so it has to read the same as the row shown there.
  off: (permission: string, service: string) =>
    `"${permission}" is turned off for ${service}. Turn it back on in ${settings} → ${service}, then ask me again.`,
  needs: (what: string) => `I still need ${what} to do that — tell me and I will go ahead.`,
  refused:
    'That was refused before — I will not try it again through another route. Change the permission or the details, then ask me again.',
  landed: 'That change already landed — I checked before sending again, so I did not send a duplicate.',
  // An empty `why` takes its dash along, so the sentence closes right after "merge it". A given
  // reason should come without a final stop, since the template adds one.
  unmerged: (service: string, why: string) =>
    `${service} did not merge it${why ? ` — ${why}` : ''}. Nothing was changed.`,
  // This is for an answer that came back without proof of the change, so it must neither claim
  // success nor say that nothing was changed. An empty `where` makes the `&&` yield the empty
  // string itself, which adds nothing to the text; a filled one adds the place to look, after a
  // space.
  unconfirmed: (service: string, where: string) =>
    `I got an answer from ${service} but I could not confirm the change landed — look before trying again.${where && ` Check it here: ${where}`}`,
  textAlone: 'Only the text goes out: this service takes no files from here.',
  textLost: 'The file has gone out, but the text has not — send that once more.',
  // Needs at least two names to read as a choice. With A and B it ends in "“A” or “B”?"; with
  // three, "or" stands between each pair, as no commas are used.
  which: (what: string, names: readonly string[]) =>
    `Which ${what} do you mean: ${names.map((name) => `“${name}”`).join(' or ')}?`,
  // For a name that fits more than one item, where listing them as `which` does would show the
  // same name again and again. The English sentence also asks for the day; the translations ask
  // for the whole name only.
  several: (what: string, name: string) =>
    `There is more than one ${what} called “${name}” — tell me its whole name and its day.`,
  none: (what: string, name: string) => `I found no ${what} called “${name}”.`,
  // `what` may be a list already joined into one string; it is put in as it stands, and the stop
  // is added here.
  takesAway: (what: string) => `This takes away: ${what}.`,
  /** Of a domain. */
  price: (name: string, price: string, years: number, renewal: string | null) =>
    `${name} costs ${price} to buy${years > 1 ? ` for ${years} years` : ''}${renewal ? ` (${renewal} a year to renew)` : ''}. That is only the price — I have not bought anything.`,
  /** For a sign-in that may only read. */
  readOnly: (service: string) =>
    `${service} is linked for reading only, so I cannot change anything there yet. Add the permission?`,
  add: 'Add access',
  cancel: 'Cancel',
  notAdded: (service: string) => `Nothing was changed — ${service} is linked for reading only.`,
  adding: 'I opened the sign-in to add the permission — allow it there, then ask me again.',
  failures: {
    not_connected: 'That service is not connected yet. Connect it in its Settings row first, then ask me again.',
    token_invalid: 'The sign-in for that service has expired. Reconnect it in its Settings row, then ask me again.',
    scope_missing:
      'That needs a permission the service has not granted yet. Open its Settings row and add the permission, then ask me again.',
    invalid_request: 'Something is missing from that request<d>. Tell me the missing part and I will try again.',
    not_found: 'That item was not found on the service<d>. Check the name or number and ask me again.',
    provider_rate_limited: 'The service is busy — try again in a moment. Nothing was changed.',
    uncertain_write:
      'I cannot tell whether that change landed<d>. Check it on the service before trying again — I will not retry a write blindly.',
    unknown_op: 'That action is not available for this service.',
    key_storage_unavailable: 'API-key storage is not set up on the Worker yet.',
    account_mismatch: 'That is signed in as a different account. Check which account you are using, then try again.',
    blocked_host: 'That link is not on the approved list, so it was not fetched.',
    provider_refused: 'The service refused that<d>. Nothing was changed.',
    other: 'The service did not answer that just now<d>. Nothing was changed — try again in a moment.',
  } as Failures,
}

/**
 * Taken from the English table, so that table is the contract: a sentence added there has to be
 * added to each translation before the code compiles, with parameters that fit. `failures` is the
 * exception. Its cast to Failures widens it to a map from any string to a sentence, so the
 * compiler doesn't notice a code that a translation leaves out. `failure` below makes up for that
 * at run time by looking in the English table next.
 */
type Sentences = typeof english

/**
 * The keys must be the same codes that tongueOf returns, since its result is used for the lookup
 * unchanged. English has no entry on purpose of the lookup: a language not found here gets the
 * English table. The translations have no `key_storage_unavailable` or `blocked_host`, so those
 * two failures are told in English in every language.
 */
const others: Readonly<Record<string, Sentences>> = {
  de: {
    // With the service in front and a colon after it, the change can stay exactly as passed; no
    // preposition or word ending has to be fitted to it.
    ask: (change, service) => `${service}: ${change}?`,
    eachTime: 'Ich frage jedes Mal, für später wird nichts gespeichert.',
    yes: 'Ausführen',
    no: 'Nicht ausführen',
    notDone: 'Nicht ausgeführt, es wurde nichts geändert.',
    // Unlike the English sentence, this one keeps the case of the change, because German nouns
    // need their capitals. The target goes in brackets, which spares it a preposition.
    done: (change, target) => `Erledigt: ${change} (${target}).`,
    unknown: (service) =>
      `Das kann ich bei ${service || 'diesem Dienst'} noch nicht ändern. Sag mir mit deinen Worten, was du willst, und ich sage dir, ob es geht.`,
    // Takes the permission as the label a person would see, already in the right language; it is
    // quoted, not translated, here.
    off: (permission, service) =>
      `„${permission}“ ist für ${service} ausgeschaltet. Schalte es in ${settings} → ${service} wieder ein und frag mich dann noch einmal.`,
    needs: (what) => `Dafür brauche ich noch: ${what}. Sag es mir, dann mache ich weiter.`,
    refused:
      'Das wurde schon abgelehnt, und ich versuche es nicht auf einem anderen Weg. Ändere die Erlaubnis oder die Angaben und frag mich dann noch einmal.',
    landed: 'Diese Änderung ist schon angekommen. Ich habe vorher nachgesehen und nichts doppelt geschickt.',
    unmerged: (service, why) =>
      `${service} hat es nicht zusammengeführt${why ? `: ${why}` : ''}. Es wurde nichts geändert.`,
    // The place to look is added bare, without the English "Check it here:", so `where` must make
    // sense by itself, as a link does.
    unconfirmed: (service, where) =>
      `${service} hat geantwortet, aber ich konnte die Änderung dort nicht sehen. Sieh nach, bevor du es noch einmal versuchst.${where && ` ${where}`}`,
    textAlone: 'Nur der Text geht hinaus: Dateien nimmt dieser Dienst von hier nicht an.',
    textLost: 'Die Datei ist angekommen, der Text aber nicht. Schick ihn bitte noch einmal.',
    // The underscore marks the kind of item as unused. The English noun would not fit a German
    // sentence, so only the names are shown. The translations below do the same in `which`,
    // `several` and `none`, and a caller can't count on the kind being named outside English.
    which: (_, names) => `Was meinst du: ${names.map((name) => `„${name}“`).join(' oder ')}?`,
    several: (_, name) => `„${name}“ gibt es mehrmals. Nenn mir den ganzen Namen.`,
    none: (_, name) => `Ich finde dort nichts namens „${name}“.`,
    takesAway: (what) => `Das entfernt: ${what}.`,
    // Both prices arrive as finished text, not as numbers, and the currency is part of them. With
    // "$12.00", 2 years and "$15.00" the middle reads "kostet $12.00 für 2 Jahre (danach $15.00 im
    // Jahr)". One year is not mentioned, and a null or empty renewal leaves out the brackets.
    price: (name, price, years, renewal) =>
      `${name} kostet ${price}${years > 1 ? ` für ${years} Jahre` : ''}${renewal ? ` (danach ${renewal} im Jahr)` : ''}. Das ist nur der Preis, gekauft habe ich nichts.`,
    // Closes with a question, to which `add` and `cancel` are the short answers; `notAdded` is
    // what to say once the offer is declined.
    readOnly: (service) =>
      `${service} ist nur zum Lesen verbunden, deshalb kann ich dort noch nichts ändern. Die Erlaubnis hinzufügen?`,
    add: 'Erlaubnis hinzufügen',
    cancel: 'Abbrechen',
    notAdded: (service) => `Es wurde nichts geändert: ${service} ist nur zum Lesen verbunden.`,
    adding: 'Ich habe die Anmeldung geöffnet. Erlaube dort das Ändern und frag mich dann noch einmal.',
    failures: {
      not_connected: `Dieser Dienst ist noch nicht verbunden. Verbinde ihn in ${settings} und frag mich dann noch einmal.`,
      token_invalid: `Die Anmeldung bei diesem Dienst ist abgelaufen. Verbinde ihn in ${settings} neu und frag mich dann noch einmal.`,
      scope_missing: `Dafür fehlt eine Erlaubnis des Dienstes. Füge sie in ${settings} hinzu und frag mich dann noch einmal.`,
      invalid_request: 'Dafür fehlt noch etwas<d>. Nenn es mir, dann versuche ich es noch einmal.',
      not_found: 'Das wurde dort nicht gefunden<d>. Prüf Name oder Nummer und frag mich noch einmal.',
      provider_rate_limited: 'Der Dienst ist überlastet. Versuch es gleich noch einmal, es wurde nichts geändert.',
      uncertain_write:
        'Ich weiß nicht, ob die Änderung angekommen ist<d>. Sieh dort nach, bevor du es noch einmal versuchst.',
      unknown_op: 'Das gibt es bei diesem Dienst nicht.',
      account_mismatch: 'Du bist dort mit einem anderen Konto angemeldet. Prüf das Konto und versuch es noch einmal.',
      provider_refused: 'Der Dienst hat das abgelehnt<d>. Es wurde nichts geändert.',
      other: 'Der Dienst hat gerade nicht geantwortet<d>. Es wurde nichts geändert, versuch es gleich noch einmal.',
    },
  },
  es: {
    // The opening mark belongs right before the question itself, so it follows the colon and
    // leaves the service outside: "Vercel: ¿…?".
    ask: (change, service) => `${service}: ¿${change}?`,
    eachTime: 'Pregunto cada vez; no se guarda nada para después.',
    yes: 'Hacerlo',
    no: 'No hacerlo',
    notDone: 'No se ha hecho nada, todo sigue igual.',
    // The colon lets any phrase follow, whether it begins with a capital or not, so the change
    // isn't lowered as it is in English.
    done: (change, target) => `Hecho: ${change} (${target}).`,
    unknown: (service) =>
      `Todavía no puedo hacer ese cambio en ${service || 'ese servicio'}. Dime con tus palabras qué quieres y te diré si es posible.`,
    off: (permission, service) =>
      `«${permission}» está desactivado para ${service}. Actívalo en ${settings} → ${service} y pídemelo otra vez.`,
    // The colon keeps the sentence correct whatever the gender or number of the missing thing, so
    // `what` can be a bare noun or a list.
    needs: (what) => `Para eso todavía necesito: ${what}. Dímelo y sigo.`,
    refused: 'Eso ya se rechazó, y no lo intentaré por otro camino. Cambia el permiso o los datos y pídemelo otra vez.',
    landed: 'Ese cambio ya había llegado. Lo he comprobado antes y no he enviado nada dos veces.',
    unmerged: (service, why) => `${service} no lo ha fusionado${why ? `: ${why}` : ''}. No ha cambiado nada.`,
    // The leading space sits inside the `&&` part, so an empty `where` leaves no blank at the end
    // of the message.
    unconfirmed: (service, where) =>
      `${service} ha respondido, pero no he podido ver el cambio. Míralo antes de intentarlo otra vez.${where && ` ${where}`}`,
    textAlone: 'Solo sale el texto: este servicio no acepta archivos desde aquí.',
    textLost: 'El archivo ha salido, pero el texto no. Envíalo otra vez.',
    which: (_, names) => `¿Cuál: ${names.map((name) => `«${name}»`).join(' o ')}?`,
    several: (_, name) => `Hay más de uno llamado «${name}». Dime el nombre completo.`,
    none: (_, name) => `No encuentro allí nada llamado «${name}».`,
    takesAway: (what) => `Esto quita: ${what}.`,
    // The renewal is put as its own small clause in brackets, so the sentence still holds when it
    // is left out. The years show only from 2 up, which is why the plural "años" needs no singular
    // form beside it.
    price: (name, price, years, renewal) =>
      `${name} cuesta ${price}${years > 1 ? ` por ${years} años` : ''}${renewal ? ` (renovar cuesta ${renewal} al año)` : ''}. Es solo el precio: no he comprado nada.`,
    readOnly: (service) =>
      `${service} está conectado solo para leer, así que aún no puedo cambiar nada. ¿Añado el permiso?`,
    add: 'Añadir permiso',
    cancel: 'Cancelar',
    notAdded: (service) => `No ha cambiado nada: ${service} está conectado solo para leer.`,
    adding: 'He abierto el inicio de sesión para añadir el permiso. Permítelo allí y pídemelo otra vez.',
    failures: {
      not_connected: `Ese servicio aún no está conectado. Conéctalo en ${settings} y pídemelo otra vez.`,
      token_invalid: `La sesión de ese servicio ha caducado. Conéctalo de nuevo en ${settings} y pídemelo otra vez.`,
      scope_missing: `Falta un permiso del servicio. Añádelo en ${settings} y pídemelo otra vez.`,
      invalid_request: 'A esa petición le falta algo<d>. Dímelo y lo intento otra vez.',
      not_found: 'Eso no se ha encontrado allí<d>. Comprueba el nombre o el número y pídemelo otra vez.',
      provider_rate_limited: 'El servicio está ocupado. Inténtalo en un momento; no ha cambiado nada.',
      uncertain_write: 'No sé si el cambio ha llegado<d>. Míralo allí antes de intentarlo otra vez.',
      unknown_op: 'Esa acción no existe en este servicio.',
      account_mismatch: 'Has iniciado sesión con otra cuenta. Compruébala e inténtalo otra vez.',
      provider_refused: 'El servicio lo ha rechazado<d>. No ha cambiado nada.',
      other: 'El servicio no ha respondido ahora<d>. No ha cambiado nada; inténtalo en un momento.',
    },
  },
  fr: {
    // French sets a space before a colon and a question mark. The spaces in these templates are
    // therefore part of the spelling and should not be trimmed to match the other languages.
    ask: (change, service) => `${service} : ${change} ?`,
    eachTime: "Je demande chaque fois ; rien n'est retenu pour plus tard.",
    yes: 'Le faire',
    no: 'Ne pas le faire',
    notDone: "Rien n'a été fait, tout reste comme avant.",
    done: (change, target) => `C'est fait : ${change} (${target}).`,
    unknown: (service) =>
      `Je ne peux pas encore faire ce changement sur ${service || 'ce service'}. Dis-moi avec tes mots ce que tu veux, et je te dirai si c'est possible.`,
    off: (permission, service) =>
      `« ${permission} » est désactivé pour ${service}. Réactive-le dans ${settings} → ${service}, puis redemande-le-moi.`,
    needs: (what) => `Il me manque encore : ${what}. Dis-le-moi et je continue.`,
    refused:
      "Cela a déjà été refusé, et je ne l'essaierai pas par un autre chemin. Change l'autorisation ou les détails, puis redemande-le-moi.",
    landed: "Ce changement était déjà arrivé. J'ai vérifié avant, et rien n'a été envoyé deux fois.",
    // The space before the colon is inside the condition along with the reason. Without a reason
    // the text runs straight on to the stop: "fusionnée. Rien n'a changé."
    unmerged: (service, why) => `${service} ne l'a pas fusionnée${why ? ` : ${why}` : ''}. Rien n'a changé.`,
    unconfirmed: (service, where) =>
      `${service} a répondu, mais je n'ai pas pu voir le changement. Regarde avant de réessayer.${where && ` ${where}`}`,
    textAlone: "Seul le texte part : ce service n'accepte pas de fichiers d'ici.",
    textLost: 'Le fichier est parti, mais pas le texte. Envoie-le encore une fois.',
    // The spaces inside the quotation marks are French usage too. They belong to each name before
    // the join, so two names read "« A » ou « B »".
    which: (_, names) => `Lequel : ${names.map((name) => `« ${name} »`).join(' ou ')} ?`,
    several: (_, name) => `Il y en a plusieurs nommés « ${name} ». Donne-moi le nom complet.`,
    none: (_, name) => `Je n'y trouve rien nommé « ${name} ».`,
    takesAway: (what) => `Cela retire : ${what}.`,
    // "puis" sets the renewal apart as what is paid yearly after the first term, so `renewal` has
    // to be the price of one year, not of the entire term.
    price: (name, price, years, renewal) =>
      `${name} coûte ${price}${years > 1 ? ` pour ${years} ans` : ''}${renewal ? ` (puis ${renewal} par an)` : ''}. Ce n'est que le prix : je n'ai rien acheté.`,
    readOnly: (service) =>
      `${service} est connecté en lecture seule : je ne peux encore rien y changer. Ajouter l'autorisation ?`,
    add: "Ajouter l'autorisation",
    cancel: 'Annuler',
    notAdded: (service) => `Rien n'a changé : ${service} est connecté en lecture seule.`,
    adding: "J'ai ouvert la connexion pour ajouter l'autorisation. Accepte-la là-bas, puis redemande-le-moi.",
    failures: {
      not_connected: `Ce service n'est pas encore connecté. Connecte-le dans ${settings}, puis redemande-le-moi.`,
      token_invalid: `La session de ce service a expiré. Reconnecte-le dans ${settings}, puis redemande-le-moi.`,
      scope_missing: `Il manque une autorisation du service. Ajoute-la dans ${settings}, puis redemande-le-moi.`,
      invalid_request: 'Il manque quelque chose à cette demande<d>. Dis-le-moi et je réessaie.',
      not_found: "Cela n'a pas été trouvé là-bas<d>. Vérifie le nom ou le numéro et redemande-le-moi.",
      provider_rate_limited: "Le service est occupé. Réessaie dans un instant ; rien n'a changé.",
      uncertain_write: 'Je ne sais pas si le changement est arrivé<d>. Regarde là-bas avant de réessayer.',
      unknown_op: "Cette action n'existe pas pour ce service.",
      account_mismatch: 'Tu es connecté avec un autre compte. Vérifie lequel, puis réessaie.',
      provider_refused: "Le service l'a refusé<d>. Rien n'a changé.",
      other: "Le service n'a pas répondu<d>. Rien n'a changé ; réessaie dans un instant.",
    },
  },
  it: {
    ask: (change, service) => `${service}: ${change}?`,
    eachTime: 'Lo chiedo ogni volta; non si salva nulla per dopo.',
    yes: 'Fallo',
    no: 'Non farlo',
    notDone: 'Non è stato fatto nulla, tutto resta com’era.',
    // "Fatto" stands alone before the colon, so it need not agree with the gender of the change
    // that follows.
    done: (change, target) => `Fatto: ${change} (${target}).`,
    unknown: (service) =>
      `Non posso ancora fare questa modifica su ${service || 'quel servizio'}. Dimmi a parole tue che cosa vuoi e ti dirò se è possibile.`,
    off: (permission, service) =>
      `«${permission}» è disattivato per ${service}. Riattivalo in ${settings} → ${service} e chiedimelo di nuovo.`,
    needs: (what) => `Mi serve ancora: ${what}. Dimmelo e vado avanti.`,
    refused:
      'È già stato rifiutato, e non lo proverò per un’altra via. Cambia il permesso o i dettagli e chiedimelo di nuovo.',
    landed: 'Questa modifica era già arrivata. Ho controllato prima e non ho inviato nulla due volte.',
    // The Italian texts use the curved apostrophe. In the single-quoted strings of this table a
    // straight one would end the string early, so keep the curved form when editing.
    unmerged: (service, why) => `${service} non l’ha unita${why ? `: ${why}` : ''}. Non è cambiato nulla.`,
    unconfirmed: (service, where) =>
      `${service} ha risposto, ma non ho potuto vedere la modifica. Guarda prima di riprovare.${where && ` ${where}`}`,
    textAlone: 'Parte solo il testo: questo servizio non accetta file da qui.',
    textLost: 'Il file è partito, ma il testo no. Invialo di nuovo.',
    // The names are quoted one by one before joining, so a name that itself contains "o" can still
    // be told from the joining word.
    which: (_, names) => `Quale: ${names.map((name) => `«${name}»`).join(' o ')}?`,
    several: (_, name) => `Ce n’è più di uno chiamato «${name}». Dimmi il nome completo.`,
    none: (_, name) => `Lì non trovo nulla chiamato «${name}».`,
    takesAway: (what) => `Questo toglie: ${what}.`,
    // "anni" is reached only when years is above 1; at 1 the text goes from the price straight to
    // the renewal or the stop.
    price: (name, price, years, renewal) =>
      `${name} costa ${price}${years > 1 ? ` per ${years} anni` : ''}${renewal ? ` (poi ${renewal} all’anno)` : ''}. È solo il prezzo: non ho comprato nulla.`,
    readOnly: (service) =>
      `${service} è collegato solo in lettura, quindi non posso ancora cambiare nulla. Aggiungo il permesso?`,
    add: 'Aggiungi permesso',
    cancel: 'Annulla',
    notAdded: (service) => `Non è cambiato nulla: ${service} è collegato solo in lettura.`,
    adding: 'Ho aperto l’accesso per aggiungere il permesso. Consentilo lì, poi chiedimelo di nuovo.',
    failures: {
      not_connected: `Quel servizio non è ancora collegato. Collegalo in ${settings} e chiedimelo di nuovo.`,
      token_invalid: `L’accesso a quel servizio è scaduto. Ricollegalo in ${settings} e chiedimelo di nuovo.`,
      scope_missing: `Manca un permesso del servizio. Aggiungilo in ${settings} e chiedimelo di nuovo.`,
      invalid_request: 'A questa richiesta manca qualcosa<d>. Dimmelo e riprovo.',
      not_found: 'Lì non è stato trovato<d>. Controlla il nome o il numero e chiedimelo di nuovo.',
      provider_rate_limited: 'Il servizio è occupato. Riprova tra poco; non è cambiato nulla.',
      uncertain_write: 'Non so se la modifica è arrivata<d>. Guarda lì prima di riprovare.',
      unknown_op: 'Questa azione non esiste per quel servizio.',
      account_mismatch: 'Hai effettuato l’accesso con un altro account. Controlla quale e riprova.',
      provider_refused: 'Il servizio l’ha rifiutato<d>. Non è cambiato nulla.',
      other: 'Il servizio non ha risposto<d>. Non è cambiato nulla; riprova tra poco.',
    },
  },
  pt: {
    ask: (change, service) => `${service}: ${change}?`,
    eachTime: 'Pergunto todas as vezes; nada fica salvo para depois.',
    yes: 'Fazer',
    no: 'Não fazer',
    notDone: 'Nada foi feito, tudo continua como estava.',
    // Takes the change as a finished phrase in Portuguese; nothing here translates it, which is
    // the work of `phrase` below.
    done: (change, target) => `Feito: ${change} (${target}).`,
    unknown: (service) =>
      `Ainda não posso fazer essa mudança em ${service || 'esse serviço'}. Diga com as suas palavras o que quer, e eu digo se é possível.`,
    off: (permission, service) =>
      `“${permission}” está desativado para ${service}. Ative em ${settings} → ${service} e peça de novo.`,
    needs: (what) => `Ainda preciso de: ${what}. Diga, e eu continuo.`,
    refused:
      'Isso já foi recusado, e não vou tentar por outro caminho. Mude a permissão ou os detalhes e peça de novo.',
    landed: 'Essa mudança já tinha chegado. Verifiquei antes e não enviei nada em dobro.',
    unmerged: (service, why) => `${service} não mesclou${why ? `: ${why}` : ''}. Nada mudou.`,
    unconfirmed: (service, where) =>
      `${service} respondeu, mas não consegui ver a mudança. Confira antes de tentar de novo.${where && ` ${where}`}`,
    textAlone: 'Só o texto vai: este serviço não aceita arquivos daqui.',
    textLost: 'O arquivo foi enviado, mas o texto não. Envie-o de novo.',
    which: (_, names) => `Qual: ${names.map((name) => `“${name}”`).join(' ou ')}?`,
    // Names go in exactly as given, inside the quotation marks, so that the person can see which
    // name was looked for.
    several: (_, name) => `Há mais de um chamado “${name}”. Diga o nome completo.`,
    none: (_, name) => `Não encontro lá nada chamado “${name}”.`,
    takesAway: (what) => `Isto remove: ${what}.`,
    // The last sentence says that nothing was bought, and it stands outside both conditions: it
    // has to follow the price whichever optional parts are dropped.
    price: (name, price, years, renewal) =>
      `${name} custa ${price}${years > 1 ? ` por ${years} anos` : ''}${renewal ? ` (depois ${renewal} por ano)` : ''}. É só o preço: não comprei nada.`,
    readOnly: (service) =>
      `${service} está conectado só para leitura, então ainda não posso mudar nada. Adicionar a permissão?`,
    add: 'Adicionar permissão',
    cancel: 'Cancelar',
    notAdded: (service) => `Nada mudou: ${service} está conectado só para leitura.`,
    adding: 'Abri o login para adicionar a permissão. Permita lá e peça de novo.',
    failures: {
      not_connected: `Esse serviço ainda não está conectado. Conecte em ${settings} e peça de novo.`,
      token_invalid: `O acesso a esse serviço expirou. Conecte de novo em ${settings} e peça outra vez.`,
      scope_missing: `Falta uma permissão do serviço. Adicione em ${settings} e peça de novo.`,
      invalid_request: 'Falta algo nesse pedido<d>. Diga o que falta, e eu tento de novo.',
      not_found: 'Isso não foi encontrado lá<d>. Confira o nome ou o número e peça de novo.',
      provider_rate_limited: 'O serviço está ocupado. Tente daqui a pouco; nada mudou.',
      uncertain_write: 'Não sei se a mudança chegou<d>. Confira lá antes de tentar de novo.',
      unknown_op: 'Essa ação não existe nesse serviço.',
      account_mismatch: 'Você entrou com outra conta. Confira qual é e tente de novo.',
      provider_refused: 'O serviço recusou isso<d>. Nada mudou.',
      other: 'O serviço não respondeu agora<d>. Nada mudou; tente daqui a pouco.',
    },
  },
  zh: {
    // No space stands between the preposition and the change, as Chinese is written without them;
    // the spaces around the service set off a name in Latin letters. The question mark is the
    // full-width one.
    ask: (change, service) => `在 ${service} 上${change}？`,
    eachTime: '每次都会询问，不会为以后保存。',
    yes: '执行',
    no: '不执行',
    notDone: '没有执行，什么都没有改动。',
    done: (change, target) => `好了：${change}（${target}）。`,
    unknown: (service) =>
      `我还不能在${service || '该服务'}上做这项更改。请用自己的话说说你想要什么，我会告诉你是否可行。`,
    off: (permission, service) =>
      `${service} 的“${permission}”已关闭。请在 ${settings} → ${service} 中重新打开，然后再问我。`,
    needs: (what) => `还需要：${what}。告诉我，我就继续。`,
    refused: '之前已被拒绝，我不会换别的途径再试。请更改权限或内容，然后再问我。',
    landed: '这项更改已经生效。我先查看过，没有重复发送。',
    unmerged: (service, why) => `${service} 没有合并${why ? `：${why}` : ''}。什么都没有改动。`,
    // The plain space before `where` matters here: Chinese puts none after its full stop, and it
    // keeps a link apart from the text before it.
    unconfirmed: (service, where) =>
      `${service} 有回应，但我无法确认更改已生效。再试之前请先查看。${where && ` ${where}`}`,
    textAlone: '只会发送文字：该服务不能从这里接收文件。',
    textLost: '文件已发送，但文字没有发出，请再发一次。',
    // The joining word has no spaces around it, unlike in the other tables; the quotation marks
    // alone part the names from it.
    which: (_, names) => `你指的是哪一个：${names.map((name) => `“${name}”`).join('还是')}？`,
    several: (_, name) => `有多个名为“${name}”的项目，请告诉我完整名称。`,
    none: (_, name) => `在那里找不到名为“${name}”的内容。`,
    takesAway: (what) => `将移除：${what}。`,
    // The years stand in full-width brackets and the renewal follows a comma, the reverse of the
    // other languages, where the renewal has the brackets. Chinese has no plural here, but one
    // year is still left unsaid, so the answers stay alike.
    price: (name, price, years, renewal) =>
      `${name} 售价 ${price}${years > 1 ? `（${years} 年）` : ''}${renewal ? `，续费每年 ${renewal}` : ''}。这只是价格，我没有购买任何东西。`,
    readOnly: (service) => `${service} 只连接了读取权限，我还不能在那里更改。要添加权限吗？`,
    add: '添加权限',
    cancel: '取消',
    notAdded: (service) => `什么都没有改动：${service} 只连接了读取权限。`,
    adding: '已打开登录页面来添加权限。请在那里允许，然后再问我。',
    failures: {
      not_connected: `该服务还没有连接。请先在 ${settings} 中连接，然后再问我。`,
      token_invalid: `该服务的登录已过期。请在 ${settings} 中重新连接，然后再问我。`,
      scope_missing: `缺少该服务的一项权限。请在 ${settings} 中添加，然后再问我。`,
      invalid_request: '这个请求还缺少内容<d>。告诉我缺什么，我再试一次。',
      not_found: '在那里找不到它<d>。请检查名称或编号，然后再问我。',
      provider_rate_limited: '服务繁忙，请稍后再试。什么都没有改动。',
      uncertain_write: '我无法确定更改是否生效<d>。再试之前请先在那里查看。',
      unknown_op: '该服务没有这项操作。',
      account_mismatch: '那里登录的是另一个账号。请检查后再试。',
      provider_refused: '服务拒绝了这个请求<d>。什么都没有改动。',
      other: '服务现在没有回应<d>。什么都没有改动，请稍后再试。',
    },
  },
}

/**
 * Carries the raw `failures` map along with the sentences. Its entries may still hold the `<d>`
 * marker, so text meant for a person should come from `failure`, which fills or removes it.
 */
export interface WriteReplies extends Sentences {
  /**
   * Tells which table was taken, not which language was spoken: it is also true when the language
   * has no table and the English one stands in.
   */
  isEnglish: boolean
  /** A phrase of the cards, such as "Add a comment". */
  phrase(english: string): string
  /** What is said of a change, or of a look before it, that has failed. */
  failure(code?: string, detail?: string): string
}

/** In the language of the order, or else of the chat. */
export function writeRepliesTo(said: string, messages: Parameters<typeof tellingOf>[1] = []): WriteReplies {
  // The order and the chat go in together, and tellingOf settles which of them the language is
  // read from. With no messages passed, the order is all it has to go by.
  const tongue = tongueOf(tellingOf(said, messages))
  const words = others[tongue] ?? english
  // The table is spread into a new object, so the two functions can be added without touching the
  // shared tables. Neither of them reads `this`; they hold on to `words` and `tongue`, so a caller
  // may take them out by destructuring.
  return {
    ...words,
    isEnglish: words === english,
    // Is handed the language itself, not the table chosen above, so phrases and sentences are
    // looked up independently of each other.
    phrase: (text) => phraseIn(tongue, text),
    // Both arguments may be left out, and the result is then the general `other` sentence without
    // a detail. That sentence says nothing was changed, so a write whose outcome is open must come
    // in as `uncertain_write`, which makes no such claim.
    failure(code, detail) {
      // The person's own language is tried first, then English. In German, `blocked_host` is found
      // only in the second table and so comes out in English. Object.hasOwn keeps a code such as
      // `toString` from matching what every object inherits, and a missing or empty code matches
      // neither table.
      const known = [words.failures, english.failures].find((all) => code && Object.hasOwn(all, code))
      // Trimming comes before the test below, so a detail made only of blanks counts as none and
      // leaves no empty brackets.
      const told = textOf(detail).trim()
      // A code in neither table falls back to `other` in the person's own language, not in
      // English. `not_found` with the detail "page 12" gives "That item was not found on the
      // service (page 12). …"; without a detail the marker just disappears, and a sentence that
      // has no marker drops the detail. The replacement is a function because a plain string would
      // have `$&` and similar patterns in the detail expanded by `replace`. The cut at 200 keeps a
      // long answer from swamping the sentence.
      return (known?.[code!] ?? words.failures.other!).replace('<d>', () => (told ? ` (${cut(told, 200)})` : ''))
    },
  }
}
