/*
 * Holds finished answers about everyday things in German, Spanish, French, Italian, Portuguese and
 * Chinese, and picks the set that fits the language of what the user has said. The language found
 * in the user's words is the key to the table; where there is no set for it, as for English, the
 * result is undefined and the caller needs sentences of its own. Plain strings are said as they
 * stand, while the functions put names, times and prices into a sentence without formatting them.
 * No field is optional, so a new sentence has to be written for each of the languages before the
 * types agree.
 */
import { tongueOf } from '#rules/language/languages'

/**
 * What is said about small things of every day. English has its own sentences where they are said, which tell more cases
 * apart.
 */
export interface EverydayReplies {
  /**
   * Both parts come ready for the language. The time needs a colon between hour and minutes, as in
   * "14:30": French replaces it, and Spanish, Italian and Portuguese look at what stands before
   * it.
   */
  now: (date: string, time: string) => string
  /**
   * The date is set in as it comes. French puts its own "le" before it, so the date must bring no
   * article.
   */
  tomorrow: (date: string) => string
  yesterday: (date: string) => string
  /**
   * Said once the name has been taken, for the sentence speaks of it as done.
   */
  named: (name: string) => string
  /**
   * The limits of 1 and 40 characters are written out in each language and checked nowhere here.
   * Whoever changes the rule for names has to change all these sentences with it.
   */
  notNamed: string
  /**
   * Announces the reading aloud as it starts; notRead is for when that fails.
   */
  reading: string
  /**
   * For a chat that has nothing to read out yet, which is no failure: it does not ask the user to
   * try again.
   */
  nothingToRead: string
  notRead: string
  /**
   * Asks for the photo and for the wish once more, so the user does not expect that the first wish
   * is still waiting.
   */
  photoFirst: string
  /**
   * Promises that the original is unchanged, so it fits only where the result was kept apart from
   * it.
   */
  photoChanged: (name: string) => string
  /**
   * For a file that could not be opened at all. It names the two formats to send instead.
   */
  photoBroken: (name: string) => string
  /**
   * Names no file and says nothing about the original, unlike photoChanged.
   */
  photoEdited: string
  /**
   * For when nothing was changed, and no failure is told.
   */
  photoStays: string
  /** The page was loaded anew since it came. */
  photoFromCopy: string
  /**
   * Of a picture that could be opened earlier and no longer can; photoBroken is for one that did
   * not open and is called by its name.
   */
  photoLost: string
  /**
   * The change was lost in saving, not in the making. Like photoChanged it vouches for the
   * original.
   */
  photoNotSaved: string
  /**
   * Stands while the work goes on, hence the three dots. It tells no result, so another sentence
   * has to follow.
   */
  photoWorks: string
  /** Of a piece of code that becomes a picture. */
  codeDrawn: string
  /**
   * Code can come in two ways, pasted or as a file, and the sentence offers both.
   */
  codeMissing: string
  /**
   * For several attached files with code. The user is asked for a name, so the answer to expect is
   * a file name and not a number.
   */
  codeWhich: string
  /** Before what a model says in its place. */
  notMade: string
  /**
   * Complete in itself, whereas notMade ends with a colon and would hang in the air if nothing
   * came after it.
   */
  notMadeAtAll: string
  /**
   * This code is a QR code; codeDrawn, codeMissing and codeWhich speak of program code that is
   * shown as a picture.
   */
  codeFor: string
  /**
   * The password itself is not in the sentence and has to be shown beside it. The sentence
   * promises that it stands in this chat alone and is stored nowhere, so a caller that logs it or
   * keeps it elsewhere would make this untrue.
   */
  password: string
  /** Of a page that is watched. */
  whichPage: string
  /**
   * The page could not be read, so no watch is promised: the user is to try later or with another
   * address.
   */
  notWatched: (page: string) => string
  /**
   * Here the page was read but shows no price, so a different page is asked for and not a second
   * try.
   */
  noPrice: (page: string) => string
  /**
   * "when" is a phrase of how often, such as "every hour", in the user's language. It lands in the
   * middle of a sentence, so it takes neither a capital letter nor a full stop. The sentence also
   * promises that the watch goes on while the app is closed.
   */
  watching: (page: string, when: string) => string
  /**
   * The bare number is put in, without a currency. The wording means below the limit, not at it:
   * with 50, a price of exactly 50 is not yet announced.
   */
  below: (price: number) => string
  above: (price: number) => string
  /**
   * For a watch without a limit, where any change is to be told, in place of below or above.
   */
  changes: string
  /**
   * Takes what the page says at present as text, and so fits prices and other contents alike.
   */
  shows: (now: string) => string
  /**
   * For a limit that is already met when the watch is asked for. The price is text here, so it may
   * carry its currency, unlike the numbers of below and above.
   */
  isSo: (page: string, price: string) => string
  /** Of the Feed. */
  feed: string
  /**
   * Asks for a subject, because none of the posts exist yet. Where there were posts and the user
   * has read them, feedRead is the one to say.
   */
  feedEmpty: string
  feedRead: string
  /**
   * Asks for one or two sentences, the answer that feedSaved then confirms.
   */
  feedAbout: string
  feedSaved: string
  /**
   * Only the writing of new posts failed; nothing is said of the subject, which need not be told
   * again.
   */
  feedFailed: string
  /**
   * Also tells how to get it back, by saying so in the chat; feedOn is the answer to that.
   */
  feedOff: string
  feedOn: string
}

/**
 * Whether the hour is one, for languages that then use the singular. The colon matters: "1:30" is
 * one, "11:30" and "13:30" are not. The hour is expected without a leading zero.
 */
const isOne = (time: string) => time.startsWith('1:')

/**
 * The keys have to be what tongueOf returns. A new language is a new entry here and needs no other
 * change in the lookup. Each set keeps to one way of addressing the user, "du" or "tu" in most and
 * "você" in Portuguese, and a new sentence should follow its neighbours.
 */
const replies: Readonly<Record<string, EverydayReplies>> = {
  de: {
    // "Uhr" follows the time, so it has to be on the 24-hour clock, without a.m. or p.m.
    now: (date, time) => `Heute ist ${date}. Es ist ${time} Uhr.`,
    tomorrow: (date) => `Morgen ist ${date}.`,
    yesterday: (date) => `Gestern war ${date}.`,
    named: (name) => `Gut, ich heiße jetzt ${name}.`,
    notNamed: 'Das geht nicht als Name. Nimm einen mit 1 bis 40 Zeichen.',
    reading: 'Ich lese es jetzt vor.',
    nothingToRead: 'Es gibt noch nichts zum Vorlesen.',
    notRead: 'Das konnte ich gerade nicht vorlesen.',
    photoFirst: 'Häng das Foto an, das ich ändern soll, und sag es noch einmal.',
    photoChanged: (name) => `Hier ist ${name}, geändert. Das Original ist unverändert.`,
    photoBroken: (name) => `${name} ließ sich nicht öffnen. Häng es bitte noch einmal an, als JPEG oder PNG.`,
    photoEdited: 'Hier ist dein bearbeitetes Foto.',
    photoStays: 'Das Foto bleibt, wie es war.',
    photoFromCopy: 'Das Foto selbst ist nicht mehr da, deshalb habe ich die kleinere Kopie aus diesem Chat genommen.',
    photoLost: 'Das Bild lässt sich nicht mehr öffnen. Häng es bitte noch einmal an.',
    photoNotSaved: 'Die Änderung ließ sich gerade nicht speichern. Das Original ist unverändert.',
    photoWorks: 'Ich ändere das Bild…',
    codeDrawn: 'Hier ist dein Code als Bild.',
    codeMissing: 'Füge den Code ein, der ein Bild werden soll, oder häng die Datei an.',
    codeWhich: 'Es hängt mehr als eine Datei mit Code an. Welche soll ein Bild werden? Sag mir den Namen.',
    notMade: 'Das ließ sich gerade nicht machen. Das weiß ich dazu:',
    notMadeAtAll: 'Das ließ sich gerade nicht machen. Versuch es gleich noch einmal.',
    codeFor: 'Was soll im QR-Code stehen, ein Link oder ein Text?',
    password:
      'Hier ist dein neues Passwort. Kopiere es jetzt: Es steht nur hier in diesem Chat und wird nirgends gespeichert.',
    whichPage: 'Welche Seite soll ich beobachten? Schick mir ihre Adresse.',
    notWatched: (page) =>
      `Ich kann ${page} gerade nicht lesen. Versuch es später noch einmal oder mit einer anderen Adresse.`,
    noPrice: (page) => `Auf ${page} finde ich keinen Preis. Gibt es eine Seite, auf der er steht?`,
    // The phrase stands between the two halves of the verb "nachsehen": "sehe jede Stunde nach".
    watching: (page, when) => `Ich beobachte ${page} und sehe ${when} nach, auch wenn Vexora zu ist.`,
    below: (price) => `Ich sage hier Bescheid, sobald der Preis unter ${price} fällt.`,
    above: (price) => `Ich sage hier Bescheid, sobald der Preis über ${price} steigt.`,
    changes: 'Ich sage hier Bescheid, sobald sich etwas ändert.',
    shows: (now) => `Jetzt steht dort: ${now}.`,
    isSo: (page, price) => `Das ist schon so: Der Preis bei ${page} ist jetzt ${price}.`,
    feed: 'Dein Feed:',
    feedEmpty: 'Dein Feed ist noch leer. Sag mir, worum es darin gehen soll.',
    feedRead: 'Nichts Neues, du hast alles gelesen.',
    feedAbout: 'Worum soll es im Feed gehen? Sag es mir in ein, zwei Sätzen.',
    feedSaved: 'Gespeichert. Darum geht es ab jetzt im Feed.',
    feedFailed: 'Neue Beiträge ließen sich gerade nicht schreiben. Versuch es gleich noch einmal.',
    feedOff: 'Der Feed ist aus. Wenn du ihn wieder willst, sag es mir.',
    feedOn: 'Der Feed ist wieder an.',
  },
  es: {
    // "Es la 1:30", but "Son las 14:30": verb and article both change with the hour.
    now: (date, time) => `Hoy es ${date}. ${isOne(time) ? 'Es la' : 'Son las'} ${time}.`,
    tomorrow: (date) => `Mañana es ${date}.`,
    yesterday: (date) => `Ayer fue ${date}.`,
    named: (name) => `Hecho, ahora me llamo ${name}.`,
    notNamed: 'Eso no sirve como nombre. Dime uno de 1 a 40 caracteres.',
    reading: 'Lo leo ahora en voz alta.',
    nothingToRead: 'Todavía no hay nada que leer.',
    notRead: 'Ahora no he podido leerlo en voz alta.',
    photoFirst: 'Adjunta la foto que quieres cambiar y dímelo otra vez.',
    photoChanged: (name) => `Aquí está ${name}, con los cambios. El original sigue igual.`,
    // "Adjúntala" agrees with "la foto", whatever the file is called.
    photoBroken: (name) => `No he podido abrir ${name}. Adjúntala otra vez, como JPEG o PNG.`,
    photoEdited: 'Aquí está tu foto editada.',
    photoStays: 'La foto se queda como estaba.',
    photoFromCopy: 'La foto original ya no está, así que he usado la copia más pequeña de este chat.',
    photoLost: 'La imagen ya no se puede abrir. Adjúntala otra vez.',
    photoNotSaved: 'Ahora no se ha podido guardar el cambio. El original sigue igual.',
    photoWorks: 'Cambiando la imagen…',
    codeDrawn: 'Aquí está tu código como imagen.',
    codeMissing: 'Pega el código que quieres como imagen, o adjunta el archivo.',
    codeWhich: 'Hay más de un archivo de código adjunto. ¿Cuál quieres como imagen? Dime el nombre.',
    notMade: 'Ahora no se ha podido hacer. Esto es lo que sé:',
    notMadeAtAll: 'Ahora no se ha podido hacer. Inténtalo de nuevo en un momento.',
    codeFor: '¿Qué debe decir el código QR, un enlace o un texto?',
    password:
      'Aquí está tu nueva contraseña. Cópiala ahora: solo aparece en este chat y no se guarda en ninguna parte.',
    whichPage: '¿Qué página quieres que vigile? Envíame su dirección.',
    notWatched: (page) => `Ahora no puedo leer ${page}. Inténtalo más tarde o con otra dirección.`,
    noPrice: (page) => `No encuentro ningún precio en ${page}. ¿Hay una página donde aparezca?`,
    // The phrase follows the verb, as in "miro cada hora".
    watching: (page, when) => `Vigilo ${page} y miro ${when}, también con Vexora cerrada.`,
    below: (price) => `Te aviso aquí cuando el precio baje de ${price}.`,
    above: (price) => `Te aviso aquí cuando el precio suba de ${price}.`,
    changes: 'Te aviso aquí cuando algo cambie.',
    shows: (now) => `Ahora dice: ${now}.`,
    isSo: (page, price) => `Ya es así: el precio en ${page} es ahora ${price}.`,
    feed: 'Tu Feed:',
    feedEmpty: 'Tu Feed aún está vacío. Dime de qué debe tratar.',
    feedRead: 'Nada nuevo, ya lo has leído todo.',
    feedAbout: '¿De qué debe tratar el Feed? Dímelo en una o dos frases.',
    feedSaved: 'Guardado. De eso tratará el Feed a partir de ahora.',
    feedFailed: 'Ahora no se han podido escribir notas nuevas. Inténtalo de nuevo en un momento.',
    feedOff: 'El Feed está apagado. Si lo quieres otra vez, dímelo.',
    feedOn: 'El Feed está encendido otra vez.',
  },
  fr: {
    // "14:30" becomes "14 h 30", as French writes it. Only the first colon is replaced, so the
    // time should come without seconds. "Il est" is the same for each hour, which is why isOne is
    // not asked.
    now: (date, time) => `Nous sommes le ${date}. Il est ${time.replace(':', ' h ')}.`,
    tomorrow: (date) => `Demain, nous serons le ${date}.`,
    yesterday: (date) => `Hier, nous étions le ${date}.`,
    named: (name) => `C'est fait, je m'appelle maintenant ${name}.`,
    notNamed: "Cela ne va pas comme nom. Donne-m'en un de 1 à 40 caractères.",
    reading: 'Je le lis maintenant à voix haute.',
    nothingToRead: "Il n'y a encore rien à lire.",
    notRead: "Je n'ai pas pu le lire à voix haute.",
    photoFirst: 'Joins la photo à modifier et redis-le-moi.',
    // "modifiée" agrees with "la photo" and not with the name of the file.
    photoChanged: (name) => `Voici ${name}, modifiée. L'original est inchangé.`,
    photoBroken: (name) => `Je n'ai pas pu ouvrir ${name}. Joins-la encore une fois, en JPEG ou en PNG.`,
    photoEdited: 'Voici ta photo retouchée.',
    photoStays: 'La photo reste comme elle était.',
    photoFromCopy: "La photo d'origine n'est plus là, alors j'ai pris la copie plus petite de cette conversation.",
    photoLost: "L'image ne peut plus être ouverte. Joins-la encore une fois.",
    photoNotSaved: "La modification n'a pas pu être enregistrée pour le moment. L'original est intact.",
    photoWorks: "Je modifie l'image…",
    codeDrawn: 'Voici ton code en image.',
    codeMissing: 'Colle le code que tu veux en image, ou joins le fichier.',
    codeWhich: 'Il y a plusieurs fichiers de code joints. Lequel veux-tu en image ? Dis-moi son nom.',
    notMade: "Ça n'a pas pu être fait pour le moment. Voici ce que j'en sais :",
    notMadeAtAll: "Ça n'a pas pu être fait pour le moment. Réessaie dans un instant.",
    codeFor: 'Que doit contenir le code QR, un lien ou un texte ?',
    password:
      "Voici ton nouveau mot de passe. Copie-le maintenant : il n'apparaît que dans cette conversation et n'est enregistré nulle part.",
    whichPage: 'Quelle page dois-je surveiller ? Envoie-moi son adresse.',
    notWatched: (page) => `Je ne peux pas lire ${page} pour le moment. Réessaie plus tard ou avec une autre adresse.`,
    noPrice: (page) => `Je ne trouve pas de prix sur ${page}. Y a-t-il une page où il figure ?`,
    // The app is masculine here and in Portuguese, "fermé" and "fechado", but feminine in Spanish
    // and Italian. A new sentence about it has to agree in the same way.
    watching: (page, when) => `Je surveille ${page} et je regarde ${when}, même quand Vexora est fermé.`,
    below: (price) => `Je te préviens ici dès que le prix passe sous ${price}.`,
    above: (price) => `Je te préviens ici dès que le prix dépasse ${price}.`,
    changes: 'Je te préviens ici dès que quelque chose change.',
    shows: (now) => `On y lit maintenant : ${now}.`,
    isSo: (page, price) => `C'est déjà le cas : le prix sur ${page} est maintenant de ${price}.`,
    feed: 'Ton Feed :',
    feedEmpty: 'Ton Feed est encore vide. Dis-moi de quoi il doit parler.',
    feedRead: 'Rien de nouveau, tu as tout lu.',
    feedAbout: 'De quoi le Feed doit-il parler ? Dis-le-moi en une ou deux phrases.',
    feedSaved: "C'est enregistré. Le Feed en parlera désormais.",
    feedFailed: "De nouvelles notes n'ont pas pu être écrites. Réessaie dans un instant.",
    feedOff: 'Le Feed est arrêté. Si tu le veux de nouveau, dis-le-moi.',
    feedOn: 'Le Feed est de nouveau actif.',
  },
  it: {
    // The space belongs to the chosen piece: "Sono le 14:30" needs one, and "È l’1:30" must have
    // none after the apostrophe.
    now: (date, time) => `Oggi è ${date}. ${isOne(time) ? 'È l’' : 'Sono le '}${time}.`,
    tomorrow: (date) => `Domani è ${date}.`,
    yesterday: (date) => `Ieri era ${date}.`,
    named: (name) => `Fatto, ora mi chiamo ${name}.`,
    notNamed: 'Non va bene come nome. Dimmene uno da 1 a 40 caratteri.',
    reading: 'Lo leggo ora ad alta voce.',
    nothingToRead: 'Non c’è ancora nulla da leggere.',
    notRead: 'Ora non sono riuscito a leggerlo ad alta voce.',
    photoFirst: 'Allega la foto da cambiare e dimmelo di nuovo.',
    photoChanged: (name) => `Ecco ${name}, modificata. L’originale è rimasto com’era.`,
    photoBroken: (name) => `Non sono riuscito ad aprire ${name}. Allegala di nuovo, come JPEG o PNG.`,
    photoEdited: 'Ecco la tua foto modificata.',
    photoStays: 'La foto resta com’era.',
    photoFromCopy: 'La foto originale non c’è più, quindi ho usato la copia più piccola di questa chat.',
    photoLost: 'L’immagine non si apre più. Allegala di nuovo.',
    photoNotSaved: 'Adesso la modifica non si è potuta salvare. L’originale è intatto.',
    photoWorks: 'Modifico l’immagine…',
    codeDrawn: 'Ecco il tuo codice come immagine.',
    codeMissing: 'Incolla il codice che vuoi come immagine, o allega il file.',
    codeWhich: 'Ci sono più file di codice allegati. Quale vuoi come immagine? Dimmi il nome.',
    notMade: 'Adesso non si è potuto fare. Ecco che cosa ne so:',
    notMadeAtAll: 'Adesso non si è potuto fare. Riprova tra un momento.',
    codeFor: 'Che cosa deve dire il codice QR, un link o un testo?',
    password:
      'Ecco la tua nuova password. Copiala ora: appare solo in questa chat e non viene salvata da nessuna parte.',
    whichPage: 'Quale pagina devo seguire? Mandami il suo indirizzo.',
    notWatched: (page) => `Ora non riesco a leggere ${page}. Riprova più tardi o con un altro indirizzo.`,
    noPrice: (page) => `Su ${page} non trovo nessun prezzo. C’è una pagina che lo mostra?`,
    // "guardo" takes the phrase directly, as in "guardo ogni ora".
    watching: (page, when) => `Seguo ${page} e guardo ${when}, anche quando Vexora è chiusa.`,
    below: (price) => `Ti avviso qui quando il prezzo scende sotto ${price}.`,
    above: (price) => `Ti avviso qui quando il prezzo sale sopra ${price}.`,
    changes: 'Ti avviso qui quando cambia qualcosa.',
    shows: (now) => `Ora c’è scritto: ${now}.`,
    isSo: (page, price) => `È già così: il prezzo su ${page} ora è ${price}.`,
    feed: 'Il tuo Feed:',
    feedEmpty: 'Il tuo Feed è ancora vuoto. Dimmi di che cosa deve parlare.',
    feedRead: 'Niente di nuovo, hai letto tutto.',
    feedAbout: 'Di che cosa deve parlare il Feed? Dimmelo in una o due frasi.',
    feedSaved: 'Salvato. Da ora il Feed parlerà di questo.',
    feedFailed: 'Ora non è stato possibile scrivere nuove note. Riprova tra un momento.',
    feedOff: 'Il Feed è spento. Se lo vuoi di nuovo, dimmelo.',
    feedOn: 'Il Feed è di nuovo acceso.',
  },
  pt: {
    // Only the verb changes, "É 1:30" and "São 14:30"; no article is set before the hour as in
    // Spanish.
    now: (date, time) => `Hoje é ${date}. ${isOne(time) ? 'É' : 'São'} ${time}.`,
    tomorrow: (date) => `Amanhã é ${date}.`,
    yesterday: (date) => `Ontem foi ${date}.`,
    named: (name) => `Feito, agora me chamo ${name}.`,
    notNamed: 'Isso não serve como nome. Diga um de 1 a 40 caracteres.',
    reading: 'Vou ler em voz alta agora.',
    nothingToRead: 'Ainda não há nada para ler.',
    notRead: 'Não consegui ler em voz alta agora.',
    photoFirst: 'Anexe a foto que devo mudar e diga de novo.',
    photoChanged: (name) => `Aqui está ${name}, com as mudanças. O original continua igual.`,
    photoBroken: (name) => `Não consegui abrir ${name}. Anexe de novo, como JPEG ou PNG.`,
    photoEdited: 'Aqui está a sua foto editada.',
    photoStays: 'A foto fica como estava.',
    photoFromCopy: 'A foto original não está mais aqui, então usei a cópia menor desta conversa.',
    photoLost: 'A imagem não abre mais. Anexe de novo.',
    photoNotSaved: 'Não foi possível salvar a alteração agora. O original continua igual.',
    photoWorks: 'Alterando a imagem…',
    codeDrawn: 'Aqui está o seu código como imagem.',
    codeMissing: 'Cole o código que você quer como imagem, ou anexe o arquivo.',
    codeWhich: 'Há mais de um arquivo de código anexado. Qual você quer como imagem? Diga o nome.',
    notMade: 'Não foi possível fazer isso agora. Isto é o que sei:',
    notMadeAtAll: 'Não foi possível fazer isso agora. Tente de novo daqui a pouco.',
    codeFor: 'O que o código QR deve dizer, um link ou um texto?',
    password: 'Aqui está a sua nova senha. Copie agora: ela só aparece nesta conversa e não é salva em lugar nenhum.',
    whichPage: 'Que página devo vigiar? Envie o endereço.',
    notWatched: (page) => `Não consigo ler ${page} agora. Tente mais tarde ou com outro endereço.`,
    noPrice: (page) => `Não encontro nenhum preço em ${page}. Há uma página que o mostre?`,
    watching: (page, when) => `Estou vigiando ${page} e olho ${when}, também com o Vexora fechado.`,
    below: (price) => `Aviso você aqui quando o preço cair abaixo de ${price}.`,
    above: (price) => `Aviso você aqui quando o preço passar de ${price}.`,
    changes: 'Aviso você aqui quando algo mudar.',
    shows: (now) => `Agora diz: ${now}.`,
    isSo: (page, price) => `Já está assim: o preço em ${page} agora é ${price}.`,
    feed: 'O seu Feed:',
    feedEmpty: 'O seu Feed ainda está vazio. Diga do que ele deve tratar.',
    feedRead: 'Nada de novo, você já leu tudo.',
    feedAbout: 'Do que o Feed deve tratar? Diga em uma ou duas frases.',
    feedSaved: 'Salvo. O Feed vai tratar disso a partir de agora.',
    feedFailed: 'Não foi possível escrever novas notas agora. Tente de novo daqui a pouco.',
    feedOff: 'O Feed está desligado. Se quiser de volta, diga.',
    feedOn: 'O Feed está ligado de novo.',
  },
  zh: {
    // No space goes before the date, since it is expected in Chinese characters, while the time in
    // digits gets one. The verb has no plural, so the hour makes no difference.
    now: (date, time) => `今天是${date}，现在是 ${time}。`,
    tomorrow: (date) => `明天是${date}。`,
    yesterday: (date) => `昨天是${date}。`,
    named: (name) => `好的，我现在叫${name}。`,
    notNamed: '这个不能当名字，请给一个 1 到 40 个字的名字。',
    reading: '现在读给你听。',
    nothingToRead: '还没有可以朗读的内容。',
    notRead: '刚才没能朗读。',
    photoFirst: '请附上要修改的照片，再说一遍。',
    photoChanged: (name) => `这是修改后的 ${name}，原图没有变。`,
    photoBroken: (name) => `无法打开 ${name}，请以 JPEG 或 PNG 格式重新附上。`,
    photoEdited: '这是你编辑后的照片。',
    photoStays: '照片保持原样。',
    photoFromCopy: '原始照片已经不在了，所以我用了这个聊天里较小的副本。',
    photoLost: '这张图片打不开了，请重新附上。',
    photoNotSaved: '刚才没能保存修改，原图没有变。',
    photoWorks: '正在修改图片…',
    codeDrawn: '这是你的代码图片。',
    codeMissing: '请粘贴要做成图片的代码，或附上文件。',
    codeWhich: '附上了多个代码文件。要把哪个做成图片？请告诉我名称。',
    notMade: '刚才没能做出来。我所知道的是：',
    notMadeAtAll: '刚才没能做出来，请稍后再试。',
    codeFor: '二维码里要放什么，链接还是文字？',
    password: '这是你的新密码，请现在复制：它只显示在这个聊天里，不会保存在任何地方。',
    whichPage: '要我关注哪个网页？请把地址发给我。',
    notWatched: (page) => `我现在无法读取 ${page}，请稍后再试，或换一个地址。`,
    noPrice: (page) => `在 ${page} 上找不到价格，有显示价格的网页吗？`,
    // Here the phrase opens its clause, before "查看一次", which means to look once. It therefore has
    // to say how often, as "每小时" does, and not name a single moment.
    watching: (page, when) => `我正在关注 ${page}，${when}查看一次，Vexora 关闭时也会继续。`,
    below: (price) => `价格低于 ${price} 时，我会在这里告诉你。`,
    above: (price) => `价格高于 ${price} 时，我会在这里告诉你。`,
    changes: '有变化时，我会在这里告诉你。',
    shows: (now) => `现在显示：${now}。`,
    // The page comes before the price in each language, so both arguments keep their order
    // throughout.
    isSo: (page, price) => `已经是这样了：${page} 现在的价格是 ${price}。`,
    feed: '你的 Feed：',
    feedEmpty: '你的 Feed 还是空的。告诉我它应该讲什么。',
    feedRead: '没有新内容，你都看过了。',
    feedAbout: 'Feed 应该讲什么？用一两句话告诉我。',
    feedSaved: '已保存，Feed 从现在起会讲这些。',
    feedFailed: '刚才没能写出新的内容，请稍后再试。',
    feedOff: 'Feed 已关闭，想重新打开时告诉我。',
    feedOn: 'Feed 已重新打开。',
  },
}

/** In the language of what the user has said; undefined where that is English. */
export const everydayRepliesTo = (said: string): EverydayReplies | undefined => replies[tongueOf(said)]
