/*
 * Supplies the sentences with which a task asks before it acts in a page, and the labels of the
 * answers, in several languages. The English table sets the shape that the other tables are
 * checked against. Its question about a deed comes from questionOf, while the others build theirs
 * from short pieces that deedIn() joins. questionWordsTo() picks a table by the language of the
 * user's text and falls back to English. The functions only put names into text: whether to ask,
 * and keeping what a sentence promises, is up to the caller.
 */
import { tongueOf } from '#rules/language/languages'
import { questionOf } from '#rules/pages/question'
import type { Asked } from '#rules/wire/live-view-routes'

/** What a task asks before it goes on in a page, and the answers to press. */
const english = {
  deed: questionOf,
  yes: 'Yes, do it',
  no: "No, don't",
  all: 'Yes, and the others like it',
  once: 'Allow once',
  never: "Don't allow",
  /** What has become of the same thing before. */
  before: {
    unclear: "I have done this once, and can't tell whether it went through: please look at the page first.",
    taken: 'This has gone through once already.',
    refused: 'The site has refused this once.',
  },
  declined: (what: string) => `You said no to “${what}” before, and this sends it.`,
  // A yes covers more than the one tap, since the sentence also names whatever else the task needs
  // on that page.
  drawn: (host: string, what: string) =>
    `${host} draws its page, so I can't read what its buttons say. Shall I tap “${what}” there, and what else the task needs?`,
  // The host comes first in the arguments though the label opens the sentence. Both are strings,
  // so a swapped call would pass the type check in any language.
  tracking: (host: string, label: string) =>
    `“${label}” lets ${host} and others watch what you do. Shall I agree to that?`,
  // The answer covers filling in the details and nothing more. The sentence promises a second
  // question before money moves, so a caller can't treat this yes as leave to pay.
  payment: (host: string) =>
    `${host} asks for a payment. Shall I fill in what it wants to know? I ask again before anything is paid.`,
  unnamed: (host: string, text: string) =>
    `This page belongs to ${host}, which you didn't name. Shall I type “${text}” there?`,
  // The address stands last and without a full stop, so no sign of the sentence can be taken for
  // part of it. The translations keep to that.
  elsewhere: (host: string, address: string) =>
    `Shall I go on at ${host}? You didn't name that site. The address is ${address}`,
  ownChrome: 'Use your Chrome on this device for this task?',
  visit: (host: string) => `Open ${host} in the browser for this task?`,
  // Here the file comes before the host, unlike the functions above that take the host first. An
  // empty host reads as 'this site'.
  upload: (file: string, host: string) => `Upload "${file}" to ${host || 'this site'}? The file leaves this device.`,
  download: (file: string) => `Bring the downloaded file "${file}" into the chat?`,
  // Three promises are made here: the code goes to one sign-in, once, and is not stored. Whoever
  // acts on the answer has to keep them; an empty host only changes the wording.
  code: (host: string) =>
    `Share this code with the sign-in waiting on ${host || 'that site'}? The code goes only to that sign-in, once, and is never saved.`,
  share: 'Share code',
  keep: 'Cancel',
}

/**
 * Taken from the English table, so a key added there is demanded of each translation. The strings
 * count as plain string here, not as the English words, which lets other texts fit.
 */
export type QuestionWords = typeof english

/**
 * The parts of one sentence in a fixed order: what was done, what it does, where from, and the
 * question. deedIn() puts a space after the first part only, so the later ones bring their own
 * commas, spaces and full stops.
 */
interface Pieces {
  quote: (words: string) => string
  /** Of what was done: an address was opened, something typed, a button without a name pressed. */
  open: string
  /**
   * This and its two neighbours stand at the start of the sentence and are used only when the deed
   * has no label. Their names have to match the values of Asked's way.
   */
  typing: string
  press: string
  /**
   * Functions and not fixed words, because the host can stand in the middle of the phrase, as it
   * does in Chinese. The three names have to match the values of Asked's does.
   */
  deletes: (host: string) => string
  sends: (host: string) => string
  acts: (host: string) => string
  otherThan: (host: string) => string
  shallI: string
}

/**
 * Takes the pieces of one language once and returns the function that is called for each question.
 * quote, otherThan and shallI are taken out first, so words holds just the entries that way and
 * does may pick.
 */
const deedIn =
  ({ quote, otherThan, shallI, ...words }: Pieces) =>
  ({ way, label, does, to, from, lines }: Asked): string => {
    // An empty label would leave a pair of quotes with nothing in it, so the general name for the
    // kind of act takes its place.
    const what = label ? quote(label) : words[way]
    const where = from ? otherThan(from) : ''
    // With the German pieces, the label Senden, does as sends, to as A, from as B and one line
    // Menge: 2, this gives: „Senden“ sendet dies an A, einer anderen Seite als B. Soll ich das
    // zulassen? Then follows a new line with a dash and Menge: 2. Without lines the join adds no
    // dash.
    return [`${what} ${words[does](to)}${where}${shallI}`, ...lines].join('\n- ')
  }

/**
 * Keyed by what tongueOf() returns. English has no entry, so it takes the same fallback as a
 * language without a table. A new language needs a key here that tongueOf() can give.
 */
const others: Readonly<Record<string, QuestionWords>> = {
  de: {
    deed: deedIn({
      quote: (words) => `„${words}“`,
      open: 'Diese Adresse',
      typing: 'Die Eingabe',
      press: 'Dieser Knopf',
      // The verb is in the third person singular because a label or one of the three phrases above
      // is its subject.
      deletes: (host) => `löscht etwas bei ${host}`,
      sends: (host) => `sendet dies an ${host}`,
      acts: (host) => `bewirkt etwas bei ${host}`,
      otherThan: (host) => `, einer anderen Seite als ${host}`,
      shallI: '. Soll ich das zulassen?',
    }),
    yes: 'Ja, mach es',
    no: 'Nein, nicht',
    all: 'Ja, und alles Weitere dieser Art',
    once: 'Einmal erlauben',
    never: 'Nicht erlauben',
    before: {
      unclear:
        'Das habe ich schon einmal getan und weiß nicht, ob es geklappt hat: Sieh bitte zuerst auf der Seite nach.',
      taken: 'Das ist schon einmal durchgegangen.',
      refused: 'Die Seite hat das schon einmal abgelehnt.',
    },
    declined: (what) => `Zu „${what}“ hast du schon einmal nein gesagt, und damit geht es hinaus.`,
    drawn: (host, what) =>
      `${host} zeichnet seine Seite nur, deshalb kann ich die Knöpfe nicht lesen. Soll ich dort auf „${what}“ tippen, und auf alles, was die Aufgabe sonst braucht?`,
    tracking: (host, label) => `„${label}“ erlaubt ${host} und anderen, dich zu beobachten. Soll ich dem zustimmen?`,
    payment: (host) =>
      `${host} verlangt eine Zahlung. Soll ich die Angaben dafür ausfüllen? Bevor etwas bezahlt wird, frage ich noch einmal.`,
    unnamed: (host, text) =>
      `Diese Seite gehört zu ${host}, davon hast du nichts gesagt. Soll ich dort „${text}“ eingeben?`,
    elsewhere: (host, address) =>
      `Soll ich auf ${host} weitermachen? Diese Seite hast du nicht genannt. Die Adresse ist ${address}`,
    ownChrome: 'Soll ich für diese Aufgabe dein Chrome auf diesem Gerät benutzen?',
    visit: (host) => `Soll ich ${host} für diese Aufgabe im Browser öffnen?`,
    // The preposition changes with the case, zu before a host and auf before the general phrase,
    // so the whole phrase is chosen and not just the name.
    upload: (file, host) =>
      `Soll ich „${file}“ ${host ? `zu ${host}` : 'auf diese Seite'} hochladen? Die Datei verlässt dieses Gerät.`,
    download: (file) => `Soll ich die heruntergeladene Datei „${file}“ in den Chat holen?`,
    code: (host) =>
      `Soll ich diesen Code bei der Anmeldung auf ${host || 'der Seite'} eingeben? Er geht nur dorthin, einmal, und wird nicht gespeichert.`,
    share: 'Code eingeben',
    keep: 'Abbrechen',
  },
  es: {
    deed: deedIn({
      quote: (words) => `«${words}»`,
      open: 'Esta dirección',
      typing: 'Lo escrito',
      press: 'Este botón',
      deletes: (host) => `borra algo en ${host}`,
      sends: (host) => `envía esto a ${host}`,
      acts: (host) => `hace algo en ${host}`,
      otherThan: (host) => `, un sitio distinto de ${host}`,
      shallI: '. ¿Lo permito?',
    }),
    yes: 'Sí, hazlo',
    no: 'No, no lo hagas',
    all: 'Sí, y los demás como este',
    once: 'Permitir una vez',
    never: 'No permitir',
    before: {
      unclear: 'Ya lo he hecho una vez y no sé si ha funcionado: mira primero la página, por favor.',
      taken: 'Esto ya se ha hecho una vez.',
      refused: 'El sitio ya lo ha rechazado una vez.',
    },
    declined: (what) => `Antes dijiste que no a «${what}», y esto lo envía.`,
    drawn: (host, what) =>
      `${host} dibuja su página y no puedo leer sus botones. ¿Toco allí «${what}» y lo demás que haga falta?`,
    tracking: (host, label) => `«${label}» permite que ${host} y otros observen lo que haces. ¿Lo acepto?`,
    payment: (host) => `${host} pide un pago. ¿Relleno los datos que quiere saber? Antes de pagar vuelvo a preguntar.`,
    unnamed: (host, text) => `Esta página es de ${host}, que no has nombrado. ¿Escribo allí «${text}»?`,
    elsewhere: (host, address) => `¿Sigo en ${host}? No has nombrado ese sitio. La dirección es ${address}`,
    ownChrome: '¿Uso tu Chrome de este dispositivo para esta tarea?',
    visit: (host) => `¿Abro ${host} en el navegador para esta tarea?`,
    upload: (file, host) => `¿Subo «${file}» a ${host || 'este sitio'}? El archivo sale de este dispositivo.`,
    download: (file) => `¿Traigo al chat el archivo descargado «${file}»?`,
    code: (host) =>
      `¿Introduzco este código en el inicio de sesión de ${host || 'ese sitio'}? Solo va allí, una vez, y no se guarda.`,
    share: 'Introducir el código',
    keep: 'Cancelar',
  },
  fr: {
    deed: deedIn({
      // The inner spaces belong to the French marks, so a label is passed in without any. The
      // sentences below write the marks out themselves and don't use this function.
      quote: (words) => `« ${words} »`,
      open: 'Cette adresse',
      typing: 'Le texte saisi',
      press: 'Ce bouton',
      deletes: (host) => `supprime quelque chose sur ${host}`,
      sends: (host) => `envoie ceci à ${host}`,
      acts: (host) => `fait quelque chose sur ${host}`,
      otherThan: (host) => `, un autre site que ${host}`,
      shallI: '. Est-ce que je l’autorise ?',
    }),
    yes: 'Oui, fais-le',
    no: 'Non, ne le fais pas',
    all: 'Oui, et les autres du même genre',
    once: 'Autoriser une fois',
    never: 'Ne pas autoriser',
    before: {
      unclear: 'Je l’ai déjà fait une fois sans savoir si cela a marché : regarde d’abord la page, s’il te plaît.',
      taken: 'C’est déjà passé une fois.',
      refused: 'Le site l’a déjà refusé une fois.',
    },
    declined: (what) => `Tu avais dit non à « ${what} », et ceci l’envoie.`,
    drawn: (host, what) =>
      `${host} dessine sa page, je ne peux donc pas lire ses boutons. Dois-je y toucher « ${what} », et ce qu’il faut d’autre pour la tâche ?`,
    tracking: (host, label) =>
      `« ${label} » permet à ${host} et à d’autres d’observer ce que tu fais. Dois-je l’accepter ?`,
    payment: (host) =>
      `${host} demande un paiement. Dois-je remplir ce qu’il veut savoir ? Je redemande avant que quoi que ce soit soit payé.`,
    unnamed: (host, text) => `Cette page est celle de ${host}, que tu n’as pas nommé. Dois-je y écrire « ${text} » ?`,
    elsewhere: (host, address) => `Dois-je continuer sur ${host} ? Tu n’as pas nommé ce site. L’adresse est ${address}`,
    ownChrome: 'Dois-je utiliser ton Chrome sur cet appareil pour cette tâche ?',
    visit: (host) => `Dois-je ouvrir ${host} dans le navigateur pour cette tâche ?`,
    upload: (file, host) =>
      `Dois-je envoyer « ${file} » ${host ? `à ${host}` : 'à ce site'} ? Le fichier quitte cet appareil.`,
    download: (file) => `Dois-je apporter le fichier téléchargé « ${file} » dans la conversation ?`,
    code: (host) =>
      `Dois-je saisir ce code pour la connexion à ${host || 'ce site'} ? Il ne va que là, une seule fois, et n’est pas gardé.`,
    share: 'Saisir le code',
    keep: 'Annuler',
  },
  it: {
    deed: deedIn({
      quote: (words) => `«${words}»`,
      open: 'Questo indirizzo',
      typing: 'Il testo scritto',
      press: 'Questo pulsante',
      deletes: (host) => `cancella qualcosa su ${host}`,
      sends: (host) => `invia questo a ${host}`,
      acts: (host) => `fa qualcosa su ${host}`,
      // With to as A and from as B the end reads: su A, un sito diverso da B. Lo consento?
      otherThan: (host) => `, un sito diverso da ${host}`,
      shallI: '. Lo consento?',
    }),
    yes: 'Sì, fallo',
    no: 'No, non farlo',
    all: 'Sì, e gli altri come questo',
    once: 'Consenti una volta',
    never: 'Non consentire',
    before: {
      unclear: 'L’ho già fatto una volta e non so se è andato a buon fine: guarda prima la pagina, per favore.',
      taken: 'Questo è già andato a buon fine una volta.',
      refused: 'Il sito l’ha già rifiutato una volta.',
    },
    declined: (what) => `Avevi detto di no a «${what}», e questo lo invia.`,
    drawn: (host, what) =>
      `${host} disegna la sua pagina, quindi non posso leggere i pulsanti. Tocco lì «${what}», e quello che serve ancora?`,
    tracking: (host, label) => `«${label}» permette a ${host} e ad altri di osservare ciò che fai. Accetto?`,
    payment: (host) =>
      `${host} chiede un pagamento. Compilo quello che vuole sapere? Prima di pagare te lo chiedo di nuovo.`,
    unnamed: (host, text) => `Questa pagina è di ${host}, che non hai nominato. Scrivo lì «${text}»?`,
    elsewhere: (host, address) => `Continuo su ${host}? Non hai nominato quel sito. L’indirizzo è ${address}`,
    ownChrome: 'Uso il tuo Chrome su questo dispositivo per questo compito?',
    visit: (host) => `Apro ${host} nel browser per questo compito?`,
    upload: (file, host) => `Carico «${file}» su ${host || 'questo sito'}? Il file lascia questo dispositivo.`,
    download: (file) => `Porto nella chat il file scaricato «${file}»?`,
    code: (host) =>
      `Inserisco questo codice per l’accesso a ${host || 'quel sito'}? Va solo lì, una volta, e non viene salvato.`,
    share: 'Inserisci il codice',
    keep: 'Annulla',
  },
  pt: {
    deed: deedIn({
      quote: (words) => `“${words}”`,
      open: 'Este endereço',
      typing: 'O texto escrito',
      press: 'Este botão',
      deletes: (host) => `apaga algo em ${host}`,
      sends: (host) => `envia isto para ${host}`,
      acts: (host) => `faz algo em ${host}`,
      otherThan: (host) => `, um site diferente de ${host}`,
      shallI: '. Posso permitir?',
    }),
    yes: 'Sim, pode fazer',
    no: 'Não, não faça',
    all: 'Sim, e os outros como este',
    once: 'Permitir uma vez',
    never: 'Não permitir',
    before: {
      unclear: 'Já fiz isto uma vez e não sei se resultou: veja primeiro a página, por favor.',
      taken: 'Isto já foi feito uma vez.',
      refused: 'O site já recusou isto uma vez.',
    },
    declined: (what) => `Antes você disse não a “${what}”, e isto envia o pedido.`,
    drawn: (host, what) =>
      `${host} desenha a sua página, por isso não consigo ler os botões. Toco lá em “${what}”, e no que mais for preciso?`,
    tracking: (host, label) => `“${label}” permite que ${host} e outros observem o que você faz. Aceito?`,
    payment: (host) => `${host} pede um pagamento. Preencho o que quer saber? Pergunto de novo antes de pagar.`,
    unnamed: (host, text) => `Esta página é de ${host}, que você não mencionou. Escrevo lá “${text}”?`,
    elsewhere: (host, address) => `Continuo em ${host}? Você não mencionou esse site. O endereço é ${address}`,
    ownChrome: 'Uso o seu Chrome neste dispositivo para esta tarefa?',
    visit: (host) => `Abro ${host} no navegador para esta tarefa?`,
    upload: (file, host) => `Envio “${file}” para ${host || 'este site'}? O arquivo sai deste dispositivo.`,
    download: (file) => `Trago para a conversa o arquivo baixado “${file}”?`,
    code: (host) =>
      `Insiro este código no início de sessão de ${host || 'esse site'}? Só vai para lá, uma vez, e não é guardado.`,
    share: 'Inserir o código',
    keep: 'Cancelar',
  },
  zh: {
    deed: deedIn({
      quote: (words) => `“${words}”`,
      open: '这个地址',
      typing: '输入的内容',
      press: '这个按钮',
      // The host sits inside the phrase here, which a fixed verb followed by the host could not
      // give.
      deletes: (host) => `会删除 ${host} 上的内容`,
      // This speaks of the content that follows, meaning the lines that deedIn() lists under the
      // question.
      sends: (host) => `会把以下内容发送到 ${host}`,
      acts: (host) => `会在 ${host} 上进行操作`,
      // Brackets set the remark off by themselves, so no comma leads into it as in the other
      // languages.
      otherThan: (host) => `（与 ${host} 不是同一个网站）`,
      shallI: '。可以继续吗？',
    }),
    yes: '可以，继续',
    no: '不，不要',
    all: '可以，同类的也一样',
    once: '允许一次',
    never: '不允许',
    before: {
      unclear: '这件事我做过一次，但不知道是否成功：请先看看网页。',
      taken: '这件事已经完成过一次。',
      refused: '网站已经拒绝过一次。',
    },
    declined: (what) => `你之前拒绝过“${what}”，这样会把它发送出去。`,
    drawn: (host, what) => `${host} 的网页是画出来的，我读不到按钮上的字。要点按“${what}”以及任务需要的其他地方吗？`,
    tracking: (host, label) => `“${label}”会允许 ${host} 和其他公司跟踪您的行为。要同意吗？`,
    payment: (host) => `${host} 要求付款。要填写它需要的信息吗？付款之前我会再问一次。`,
    unnamed: (host, text) => `这个网页属于 ${host}，你没有提到过它。要在那里输入“${text}”吗？`,
    elsewhere: (host, address) => `要在 ${host} 继续吗？你没有提到过这个网站。地址是 ${address}`,
    ownChrome: '要为这个任务使用这台设备上的 Chrome 吗？',
    visit: (host) => `要为这个任务在浏览器中打开 ${host} 吗？`,
    upload: (file, host) => `要把“${file}”上传到 ${host || '这个网站'}吗？文件会离开这台设备。`,
    download: (file) => `要把下载的文件“${file}”放进对话吗？`,
    code: (host) => `要把这个验证码填入 ${host || '该网站'} 的登录页吗？它只用于这次登录，用一次，不会保存。`,
    share: '填入验证码',
    keep: '取消',
  },
}

/** In the language of what the user has said. */
export const questionWordsTo = (said: string = ''): QuestionWords => others[tongueOf(said)] ?? english
