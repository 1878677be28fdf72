/** What a user without a language model reads. */
const english = {
  notConnected: 'Vexora is running, but no language model is connected to it yet.',
  // Markdown: the empty line sets the list apart from the sentence before it, and the backticks
  // are escaped because a bare one would end the template. The text stops at a colon, so it only
  // reads well with something after it. The local address is written out here and in each
  // translation, and has to be changed in all of them together.
  ways: (onPage: string) => `There are three ways to connect one:

- **On this page:** open ${onPage}, and type the address of a model server and its key.
- **On this computer:** start a local model server and load a model. Vexora finds it by itself at \`http://127.0.0.1:11434/v1\`.
- **Anywhere else:** write the address of any server with the chat-completions interface into the file \`.env\` in Vexora's folder, then start Vexora again:`,
  key: 'your key',
  name: 'name of the model',
  finally: 'Then press "Try again".',
  /** What stands in the way. A place is a link, or the name of a setting. */
  stranger: (url: string, place: string) =>
    `What answers at ${url} is no server for language models: look at the address in ${place}. Most end in \`/v1\`.`,
  wrongKind: (url: string, other: string, place: string) =>
    `The server at ${url} can't be talked to under this kind of address: try \`${other}://\` in ${place}.`,
  // This names no setting, unlike the sentences that take a place: silence doesn't tell whether
  // the address is wrong or the server is just not running.
  silent: (url: string) => `Nothing answers at ${url}.`,
  // "There" points back to an address, so this has to follow a sentence that names one, such as
  // the one for a silent server.
  startOne: (onPage: string) => `Start the model server there, or connect another one in ${onPage}.`,
  // The place is put in as it comes, without backticks, so that a link stays a link. Whoever
  // passes the name of a setting has to bring its markup along.
  refused: (url: string, place: string) => `The server at ${url} doesn't accept the key in ${place}.`,
  // Address and key have both worked in this case, so the sentence sends nobody to look at a
  // setting.
  empty: (url: string) => `The server at ${url} answers, but has no model to offer yet.`,
  // For a model that was there before. The name was right once, so no place is given where it
  // should be corrected.
  goneModel: (url: string, model: string) => `Your server at ${url} no longer has \`${model}\`.`,
  // Here the name itself is in doubt, so the reader learns where it is written. The model gets its
  // backticks from the text and must come without them.
  noModel: (url: string, model: string, place: string) =>
    `The server at ${url} has no model called \`${model}\`, the name in ${place}.`,
  // The names arrive as one finished string, with their commas and any markup. "It" is the server,
  // so a sentence about that server has to come first.
  offers: (names: string, onPage: string) => `It offers ${names}. Choose one in ${onPage}.`,
}

/**
 * Taken from the English texts, so a new text there is a compile error in each language until it
 * is translated. The type doesn't see everything: the values are all strings, so two of them in
 * the wrong order still compile, and so does a translation that leaves one out.
 */
export type Words = typeof english

/**
 * Keys are matched exactly: "de" finds the German texts, while "de-AT" or "DE" gets English.
 * English has no entry of its own, because the fallback covers it.
 */
const languages: Readonly<Record<string, Words>> = {
  de: {
    notConnected: 'Vexora läuft, aber es ist noch kein Sprachmodell verbunden.',
    // Speaks to the reader as "du", as the other German texts do. A new one should keep to that.
    ways: (onPage) => `Es gibt drei Wege, eines zu verbinden:

- **Auf dieser Seite:** Öffne ${onPage} und gib die Adresse eines Modellservers und seinen Schlüssel ein.
- **Auf diesem Computer:** Starte einen lokalen Modellserver und lade ein Modell. Vexora findet ihn von selbst unter \`http://127.0.0.1:11434/v1\`.
- **Anderswo:** Schreib die Adresse eines Servers mit der Chat-Completions-Schnittstelle in die Datei \`.env\` in Vexoras Ordner und starte Vexora neu:`,
    key: 'dein Schlüssel',
    name: 'Name des Modells',
    finally: 'Drück danach auf „Noch einmal versuchen“.',
    stranger: (url, place) =>
      `Unter ${url} antwortet kein Server für Sprachmodelle. Sieh dir die Adresse in ${place} an, die meisten enden mit \`/v1\`.`,
    // German names the place before the scheme, though the parameters keep the English order. This
    // is why each text is a function that builds a whole sentence: pieces joined by the caller
    // would force one word order on all languages.
    wrongKind: (url, other, place) =>
      `Der Server unter ${url} versteht diese Art von Adresse nicht. Versuch es in ${place} mit \`${other}://\`.`,
    silent: (url) => `Unter ${url} antwortet niemand.`,
    startOne: (onPage) => `Starte dort den Modellserver, oder verbinde einen anderen in ${onPage}.`,
    refused: (url, place) => `Der Server unter ${url} nimmt den Schlüssel in ${place} nicht an.`,
    empty: (url) => `Der Server unter ${url} antwortet, hat aber noch kein Modell.`,
    // The verb stands before the model and its negation after it, so the name can't simply be hung
    // on at the end.
    goneModel: (url, model) => `Dein Server unter ${url} hat \`${model}\` nicht mehr.`,
    noModel: (url, model, place) =>
      `Der Server unter ${url} hat kein Modell namens \`${model}\`, wie es in ${place} steht.`,
    // "Er" agrees with "der Server". If the sentences before it spoke of something with another
    // gender, this one would have to change too.
    offers: (names, onPage) => `Er bietet ${names}. Wähl eines in ${onPage}.`,
  },
  es: {
    notConnected: 'Vexora está en marcha, pero aún no hay ningún modelo de lenguaje conectado.',
    // Informal, with the "tú" forms of the verbs. The words for the button further down stand in
    // Spanish quotation marks, as French and Italian have them too.
    ways: (onPage) => `Hay tres formas de conectar uno:

- **En esta página:** abre ${onPage} y escribe la dirección de un servidor de modelos y su clave.
- **En este ordenador:** inicia un servidor de modelos local y carga un modelo. Vexora lo encuentra solo en \`http://127.0.0.1:11434/v1\`.
- **En otro sitio:** escribe la dirección de un servidor con la interfaz chat-completions en el archivo \`.env\` de la carpeta de Vexora y reinicia Vexora:`,
    key: 'tu clave',
    name: 'nombre del modelo',
    finally: 'Después, pulsa «Intentarlo otra vez».',
    stranger: (url, place) =>
      `Lo que responde en ${url} no es un servidor de modelos de lenguaje. Revisa la dirección en ${place}; la mayoría terminan en \`/v1\`.`,
    wrongKind: (url, other, place) =>
      `El servidor en ${url} no entiende este tipo de dirección. Prueba con \`${other}://\` en ${place}.`,
    silent: (url) => `Nadie responde en ${url}.`,
    startOne: (onPage) => `Inicia allí el servidor de modelos o conecta otro en ${onPage}.`,
    refused: (url, place) => `El servidor en ${url} no acepta la clave de ${place}.`,
    empty: (url) => `El servidor en ${url} responde, pero aún no tiene ningún modelo.`,
    goneModel: (url, model) => `Tu servidor en ${url} ya no tiene \`${model}\`.`,
    noModel: (url, model, place) =>
      `El servidor en ${url} no tiene ningún modelo llamado \`${model}\`, el nombre que está en ${place}.`,
    // Spanish needs no pronoun here, but the server is still the subject, so the sentence can't
    // stand alone either.
    offers: (names, onPage) => `Ofrece ${names}. Elige uno en ${onPage}.`,
  },
  fr: {
    notConnected: "Vexora fonctionne, mais aucun modèle de langage n'est encore connecté.",
    // French puts a space before a colon and a semicolon, inside the bold words too. It belongs to
    // the text and is no slip of the keyboard.
    ways: (onPage) => `Il y a trois façons d'en connecter un :

- **Sur cette page :** ouvre ${onPage} et saisis l'adresse d'un serveur de modèles et sa clé.
- **Sur cet ordinateur :** démarre un serveur de modèles local et charge un modèle. Vexora le trouve tout seul à l'adresse \`http://127.0.0.1:11434/v1\`.
- **Ailleurs :** écris l'adresse d'un serveur avec l'interface chat-completions dans le fichier \`.env\` du dossier de Vexora, puis redémarre Vexora :`,
    key: 'ta clé',
    name: 'nom du modèle',
    finally: 'Appuie ensuite sur « Réessayer ».',
    stranger: (url, place) =>
      `Ce qui répond à ${url} n'est pas un serveur de modèles de langage. Vérifie l'adresse dans ${place} ; la plupart finissent par \`/v1\`.`,
    wrongKind: (url, other, place) =>
      `Le serveur à ${url} ne comprend pas ce type d'adresse. Essaie \`${other}://\` dans ${place}.`,
    // Says that nothing answers, where German, Spanish and Italian say that nobody does. Both mean
    // the same silent address.
    silent: (url) => `Rien ne répond à ${url}.`,
    startOne: (onPage) => `Démarre le serveur de modèles là-bas, ou connecte-en un autre dans ${onPage}.`,
    refused: (url, place) => `Le serveur à ${url} n'accepte pas la clé de ${place}.`,
    empty: (url) => `Le serveur à ${url} répond, mais n'a pas encore de modèle.`,
    goneModel: (url, model) => `Ton serveur à ${url} n'a plus \`${model}\`.`,
    // The straight apostrophes do no harm inside a template. In a plain string they need double
    // quotes around it, as in the first French text.
    noModel: (url, model, place) =>
      `Le serveur à ${url} n'a pas de modèle nommé \`${model}\`, le nom indiqué dans ${place}.`,
    offers: (names, onPage) => `Il propose ${names}. Choisis-en un dans ${onPage}.`,
  },
  it: {
    notConnected: 'Vexora è in funzione, ma non è ancora collegato nessun modello linguistico.',
    // Italian uses the curved apostrophe, which can stand in a string with single quotes without
    // ending it.
    ways: (onPage) => `Ci sono tre modi per collegarne uno:

- **Su questa pagina:** apri ${onPage} e scrivi l’indirizzo di un server di modelli e la sua chiave.
- **Su questo computer:** avvia un server di modelli locale e carica un modello. Vexora lo trova da sola a \`http://127.0.0.1:11434/v1\`.
- **Altrove:** scrivi l’indirizzo di un server con l’interfaccia chat-completions nel file \`.env\` della cartella di Vexora, poi riavvia Vexora:`,
    key: 'la tua chiave',
    name: 'nome del modello',
    finally: 'Poi premi «Riprova».',
    stranger: (url, place) =>
      `Quello che risponde a ${url} non è un server di modelli linguistici. Controlla l’indirizzo in ${place}: quasi tutti finiscono con \`/v1\`.`,
    wrongKind: (url, other, place) =>
      `Il server a ${url} non capisce questo tipo di indirizzo. Prova \`${other}://\` in ${place}.`,
    silent: (url) => `A ${url} non risponde nessuno.`,
    startOne: (onPage) => `Avvia lì il server di modelli, o collegane un altro in ${onPage}.`,
    refused: (url, place) => `Il server a ${url} non accetta la chiave in ${place}.`,
    empty: (url) => `Il server a ${url} risponde, ma non ha ancora nessun modello.`,
    // Like the German and French texts, this speaks of the reader's own server, while the next one
    // just says "the server".
    goneModel: (url, model) => `Il tuo server a ${url} non ha più \`${model}\`.`,
    noModel: (url, model, place) =>
      `Il server a ${url} non ha nessun modello chiamato \`${model}\`, il nome che sta in ${place}.`,
    offers: (names, onPage) => `Offre ${names}. Scegline uno in ${onPage}.`,
  },
  pt: {
    notConnected: 'O Vexora está funcionando, mas ainda não há nenhum modelo de linguagem conectado.',
    // Portuguese uses the "você" forms, such as "abra" and "digite", where the other Romance
    // languages here use the familiar ones. Mixing in "tu" forms would change the tone halfway.
    ways: (onPage) => `Há três formas de conectar um:

- **Nesta página:** abra ${onPage} e digite o endereço de um servidor de modelos e a chave dele.
- **Neste computador:** inicie um servidor de modelos local e carregue um modelo. O Vexora o encontra sozinho em \`http://127.0.0.1:11434/v1\`.
- **Em outro lugar:** escreva o endereço de um servidor com a interface chat-completions no arquivo \`.env\` da pasta do Vexora e reinicie o Vexora:`,
    key: 'sua chave',
    name: 'nome do modelo',
    finally: 'Depois, toque em “Tentar de novo”.',
    stranger: (url, place) =>
      `O que responde em ${url} não é um servidor de modelos de linguagem. Confira o endereço em ${place}; a maioria termina em \`/v1\`.`,
    wrongKind: (url, other, place) =>
      `O servidor em ${url} não entende esse tipo de endereço. Tente \`${other}://\` em ${place}.`,
    silent: (url) => `Nada responde em ${url}.`,
    startOne: (onPage) => `Inicie o servidor de modelos lá, ou conecte outro em ${onPage}.`,
    refused: (url, place) => `O servidor em ${url} não aceita a chave de ${place}.`,
    empty: (url) => `O servidor em ${url} responde, mas ainda não tem nenhum modelo.`,
    goneModel: (url, model) => `O seu servidor em ${url} não tem mais \`${model}\`.`,
    // Two values in backticks and links can meet in one sentence, so the comma before the place
    // keeps the model's name apart from the explanation.
    noModel: (url, model, place) =>
      `O servidor em ${url} não tem nenhum modelo chamado \`${model}\`, o nome que está em ${place}.`,
    offers: (names, onPage) => `Ele oferece ${names}. Escolha um em ${onPage}.`,
  },
  zh: {
    notConnected: 'Vexora 正在运行，但还没有连接语言模型。',
    // The space after the closing asterisks has to stay, even though Chinese wouldn't need it: in
    // CommonMark, asterisks that follow a punctuation mark and stand right before a letter don't
    // close the bold text.
    ways: (onPage) => `有三种方法可以连接：

- **在这个页面上：** 打开 ${onPage}，输入模型服务器的地址和密钥。
- **在这台电脑上：** 启动本地模型服务器并加载一个模型。Vexora 会自动在 \`http://127.0.0.1:11434/v1\` 找到它。
- **在其他地方：** 把任何支持 chat-completions 接口的服务器地址写入 Vexora 文件夹中的 \`.env\` 文件，然后重新启动 Vexora：`,
    key: '你的密钥',
    name: '模型名称',
    finally: '然后点按“再试一次”。',
    stranger: (url, place) => `在 ${url} 回应的不是语言模型服务器。请检查 ${place} 中的地址，大多数以 \`/v1\` 结尾。`,
    // As in German, the place comes before the scheme, while the parameters stay in the shared
    // order.
    wrongKind: (url, other, place) => `${url} 的服务器不支持这种地址。请在 ${place} 中试试 \`${other}://\`。`,
    silent: (url) => `${url} 没有回应。`,
    startOne: (onPage) => `请在那里启动模型服务器，或在 ${onPage} 中连接另一个。`,
    refused: (url, place) => `${url} 的服务器不接受 ${place} 中的密钥。`,
    empty: (url) => `${url} 的服务器有回应，但还没有可用的模型。`,
    goneModel: (url, model) => `你在 ${url} 的服务器已经没有 \`${model}\` 了。`,
    // The address opens the sentence, and the spaces around the values set Latin letters apart
    // from the Chinese ones.
    noModel: (url, model, place) => `${url} 的服务器没有名为 \`${model}\` 的模型，这个名字写在 ${place} 中。`,
    offers: (names, onPage) => `它提供 ${names}。请在 ${onPage} 中选择一个。`,
  },
}

/** English where there are none. */
export const wordsIn = (language: string): Words =>
  Object.hasOwn(languages, language) ? languages[language]! : english
