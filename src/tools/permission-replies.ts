/*
 * Holds the wording of permission questions, their buttons and the notice about a withheld secret
 * in seven languages, and picks one set for a chat. The chat's messages go to latestTongue, and
 * the language it names is looked up in the table. English stands outside the table as the
 * fallback for whatever the lookup misses. Each language is a whole PermissionReplies, so the type
 * check reports a missing entry, and one set never mixes two languages.
 */
import { state } from '#core/state'
import { latestTongue } from '#rules/language/languages'

/** The question whether something may leave the device, and its buttons. */
export interface PermissionReplies {
  /**
   * Entries that name something are functions because the name has a different place in each
   * language: "Share with Tavily?" ends with it, while "Mit Tavily teilen?" has it in the middle.
   */
  share: (name: string) => string
  login: (site: string) => string
  /**
   * Takes the caller's own text about the task. Only the English set shows it; the translations
   * declare no parameter, which TypeScript accepts, and return a fixed sentence.
   */
  loginDetail: (task: string) => string
  talk: (name: string) => string
  /**
   * Each set says here that the usual services did not answer and that attached files are not sent
   * along. The second part is a promise about the code that sends, so a change there concerns all
   * seven texts.
   */
  talkDetail: (name: string) => string
  command: string
  /**
   * The command goes in whole and unescaped. The result is plain text and must not be put into a
   * page as markup.
   */
  commandDetail: (command: string) => string
  shell: string
  /**
   * Only the English text names the server; the translations ignore the argument.
   */
  shellDetail: (server: string) => string
  wish: string
  deny: string
  once: string
  always: string
  /**
   * Goes with `neverHere` for questions about a single site, where the plain `always` would sound
   * as if it covered more than that site.
   */
  alwaysHere: string
  /**
   * Worded as a no for this time, unlike `neverHere`. In the popup a refusal is kept as a rule
   * only when the question is about a site.
   */
  never: string
  neverHere: string
  /**
   * A notice, not a question: nothing is left to decide once a text looks like it holds a password
   * or a key. It names the service but does not repeat the text.
   */
  secret: (name: string) => string
}

/**
 * The table below has no entry for English, so a chat in English gets here the same way as one in
 * an unlisted language: by a lookup that finds nothing.
 */
const english: PermissionReplies = {
  share: (name) => `Share with ${name}?`,
  login: (site) => `Share your saved login with ${site}?`,
  // Passed through unchanged, so the caller decides alone what stands under the English question.
  loginDetail: (task) => task,
  talk: (name) => `Share this conversation with ${name}?`,
  talkDetail: (name) =>
    `Your usual services did not answer, so Vexora wants to send this conversation to ${name} as a backup. Attached files are never sent to backup services.`,
  command: 'Share this command with the code runner?',
  // English names the services that run the command, while the translations speak only of an
  // isolated environment on the net. A change of runner therefore has to be made in this text.
  commandDetail: (command) =>
    `Vexora runs commands in a cloud sandbox (E2B, or Tensorlake as backup). This command leaves your device to run: “${command}”`,
  shell: 'Keep a shell open for this chat?',
  shellDetail: (server) =>
    `Vexora keeps a shell running on ${server} for this chat, so commands share one folder and history. Commands still leave your device to run, and each one is still checked first. The shell stays open until you stop it.`,
  wish: 'What should change instead? (optional)',
  deny: 'Deny with a note',
  once: 'Allow once',
  always: 'Always allow',
  alwaysHere: 'Always for this site',
  never: "Don't allow",
  neverHere: 'Never for this site',
  secret: (name) => `Not shared with ${name}: there seems to be a password or a key in it.`,
}

/**
 * The keys must match what latestTongue returns letter for letter. A tag with a region, such as
 * `pt-BR`, would miss `pt` and end in English.
 */
const replies: Readonly<Record<string, PermissionReplies>> = {
  de: {
    share: (name) => `Mit ${name} teilen?`,
    login: (site) => `Deine gespeicherte Anmeldung an ${site} geben?`,
    // Stands in place of the task, as in the other translations, and states that no model sees the
    // password. Whoever changes how logins are filled in has to keep this true in each of them.
    loginDetail: () => 'Vexora füllt damit das Anmeldeformular dieser Seite aus. Kein Modell sieht dein Passwort.',
    talk: (name) => `Dieses Gespräch an ${name} schicken?`,
    talkDetail: (name) =>
      `Die üblichen Dienste haben nicht geantwortet, deshalb möchte Vexora ersatzweise ${name} fragen. Angehängte Dateien werden nie mitgeschickt.`,
    command: 'Diesen Befehl zum Ausführen senden?',
    commandDetail: (command) =>
      `Vexora führt Befehle in einer abgeschotteten Umgebung im Netz aus. Dieser Befehl verlässt dafür dein Gerät: „${command}“`,
    shell: 'Ein Terminal für diesen Chat offen halten?',
    // The same sentence whichever machine runs the shell, so a new server needs no change here.
    shellDetail: () =>
      'So teilen sich die Befehle dieses Chats einen Ordner und einen Verlauf. Sie verlassen zum Ausführen dein Gerät, und jeder wird vorher geprüft. Das Terminal bleibt offen, bis du es beendest.',
    wish: 'Was soll stattdessen geschehen? (freiwillig)',
    deny: 'Mit Hinweis ablehnen',
    once: 'Einmal erlauben',
    always: 'Immer erlauben',
    alwaysHere: 'Immer für diese Seite',
    never: 'Nicht erlauben',
    neverHere: 'Nie für diese Seite',
    secret: (name) => `Nicht mit ${name} geteilt: Darin scheint ein Passwort oder ein Schlüssel zu stehen.`,
  },
  es: {
    share: (name) => `¿Compartir con ${name}?`,
    login: (site) => `¿Dar a ${site} tu acceso guardado?`,
    loginDetail: () => 'Vexora rellena con él el formulario de acceso de esta página. Ningún modelo ve tu contraseña.',
    talk: (name) => `¿Enviar esta conversación a ${name}?`,
    talkDetail: (name) =>
      `Los servicios habituales no han respondido, así que Vexora quiere preguntar a ${name} en su lugar. Los archivos adjuntos nunca se envían.`,
    command: '¿Enviar este comando para ejecutarlo?',
    commandDetail: (command) =>
      `Vexora ejecuta los comandos en un entorno aislado en la red. Para eso este comando sale de tu dispositivo: «${command}»`,
    shell: '¿Mantener una terminal abierta para este chat?',
    shellDetail: () =>
      'Así los comandos de este chat comparten carpeta e historial. Salen de tu dispositivo para ejecutarse, y cada uno se revisa antes. La terminal sigue abierta hasta que la cierres.',
    wish: '¿Qué debería hacerse en su lugar? (opcional)',
    deny: 'Rechazar con una nota',
    once: 'Permitir una vez',
    always: 'Permitir siempre',
    alwaysHere: 'Siempre en esta página',
    never: 'No permitir',
    neverHere: 'Nunca en esta página',
    secret: (name) => `No compartido con ${name}: parece contener una contraseña o una clave.`,
  },
  fr: {
    // French has a space before `?` and `:` and inside « », so those spaces belong to the text and
    // should survive an edit.
    share: (name) => `Partager avec ${name} ?`,
    login: (site) => `Donner à ${site} tes identifiants enregistrés ?`,
    loginDetail: () =>
      'Vexora remplit avec eux le formulaire de connexion de ce site. Aucun modèle ne voit ton mot de passe.',
    talk: (name) => `Envoyer cette conversation à ${name} ?`,
    talkDetail: (name) =>
      `Les services habituels n'ont pas répondu, alors Vexora veut demander à ${name} à leur place. Les fichiers joints ne sont jamais envoyés.`,
    command: "Envoyer cette commande pour l'exécuter ?",
    commandDetail: (command) =>
      `Vexora exécute les commandes dans un environnement isolé en ligne. Pour cela, cette commande quitte ton appareil : « ${command} »`,
    shell: 'Garder un terminal ouvert pour cette conversation ?',
    shellDetail: () =>
      "Ainsi, les commandes de cette conversation partagent un dossier et un historique. Elles quittent ton appareil pour être exécutées, et chacune est vérifiée avant. Le terminal reste ouvert jusqu'à ce que tu l'arrêtes.",
    wish: 'Que faire à la place ? (facultatif)',
    deny: 'Refuser avec une note',
    once: 'Autoriser une fois',
    always: 'Toujours autoriser',
    alwaysHere: 'Toujours pour ce site',
    never: 'Ne pas autoriser',
    neverHere: 'Jamais pour ce site',
    secret: (name) => `Non partagé avec ${name} : il semble y avoir un mot de passe ou une clé dedans.`,
  },
  it: {
    share: (name) => `Condividere con ${name}?`,
    login: (site) => `Dare a ${site} il tuo accesso salvato?`,
    loginDetail: () => 'Vexora ci compila il modulo di accesso di questo sito. Nessun modello vede la tua password.',
    talk: (name) => `Inviare questa conversazione a ${name}?`,
    talkDetail: (name) =>
      `I servizi abituali non hanno risposto, quindi Vexora vuole chiedere a ${name} al loro posto. I file allegati non vengono mai inviati.`,
    command: 'Inviare questo comando per eseguirlo?',
    commandDetail: (command) =>
      `Vexora esegue i comandi in un ambiente isolato in rete. Per questo il comando lascia il tuo dispositivo: «${command}»`,
    shell: 'Tenere aperto un terminale per questa chat?',
    shellDetail: () =>
      'Così i comandi di questa chat condividono una cartella e una cronologia. Per essere eseguiti lasciano il tuo dispositivo, e ognuno viene prima controllato. Il terminale resta aperto finché non lo chiudi.',
    wish: 'Che cosa fare invece? (facoltativo)',
    deny: 'Rifiuta con una nota',
    once: 'Consenti una volta',
    always: 'Consenti sempre',
    alwaysHere: 'Sempre per questo sito',
    never: 'Non consentire',
    neverHere: 'Mai per questo sito',
    secret: (name) => `Non condiviso con ${name}: sembra contenere una password o una chiave.`,
  },
  pt: {
    share: (name) => `Compartilhar com ${name}?`,
    // Portuguese addresses the user as `você`, while the German, Spanish, French and Italian sets
    // use the familiar `du` or `tu`. A new text should keep to the form of its set.
    login: (site) => `Dar a ${site} o seu login salvo?`,
    loginDetail: () => 'O Vexora preenche com ele o formulário de login deste site. Nenhum modelo vê a sua senha.',
    talk: (name) => `Enviar esta conversa para ${name}?`,
    talkDetail: (name) =>
      `Os serviços de sempre não responderam, então o Vexora quer perguntar a ${name} no lugar deles. Arquivos anexados nunca são enviados.`,
    command: 'Enviar este comando para executar?',
    commandDetail: (command) =>
      `O Vexora executa comandos em um ambiente isolado na rede. Para isso, este comando sai do seu aparelho: “${command}”`,
    shell: 'Manter um terminal aberto para esta conversa?',
    shellDetail: () =>
      'Assim os comandos desta conversa compartilham uma pasta e um histórico. Eles saem do seu aparelho para serem executados, e cada um é verificado antes. O terminal fica aberto até você encerrar.',
    wish: 'O que fazer em vez disso? (opcional)',
    deny: 'Recusar com uma nota',
    once: 'Permitir uma vez',
    always: 'Permitir sempre',
    alwaysHere: 'Sempre para este site',
    never: 'Não permitir',
    neverHere: 'Nunca para este site',
    secret: (name) => `Não compartilhado com ${name}: parece conter uma senha ou uma chave.`,
  },
  zh: {
    // Chinese uses full-width punctuation, and spaces set an inserted name apart from the
    // characters around it.
    share: (name) => `要与 ${name} 共享吗？`,
    login: (site) => `要把保存的登录信息交给 ${site} 吗？`,
    loginDetail: () => 'Vexora 会用它填写这个网站的登录表单。任何模型都看不到你的密码。',
    talk: (name) => `要把这段对话发送给 ${name} 吗？`,
    talkDetail: (name) => `常用的服务没有回应，所以 Vexora 想改为询问 ${name}。附件绝不会发送。`,
    command: '要发送这条命令去运行吗？',
    commandDetail: (command) => `Vexora 在网上的隔离环境中运行命令。为此，这条命令会离开你的设备：“${command}”`,
    shell: '要为这个聊天保持终端开启吗？',
    shellDetail: () =>
      '这样，这个聊天里的命令共用一个文件夹和历史记录。命令会离开你的设备去运行，每条都会先检查。终端会一直开启，直到你停止它。',
    wish: '应该改成怎样？（可选）',
    deny: '拒绝并说明',
    once: '允许一次',
    always: '始终允许',
    alwaysHere: '始终允许此网站',
    never: '不允许',
    neverHere: '永不允许此网站',
    secret: (name) => `没有与 ${name} 共享：里面似乎有密码或密钥。`,
  },
}

/** In the language that the user writes in the chat that asks. */
export function permissionReplies(chatId: string | null | undefined = state.currentChatId): PermissionReplies {
  // A null id, an id without a chat and a chat without messages all end in an empty list, so
  // callers need no check of their own. Only an omitted or undefined id means the open chat: a
  // default parameter does not apply to null.
  const { messages = [] } = (chatId && state.chats[chatId]) || {}
  // No language found and a language without a set both miss the table, and both give English.
  return replies[latestTongue(messages) ?? ''] ?? english
}
