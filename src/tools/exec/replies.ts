import type { Chat } from '#core/records'
import { latestTongue } from '#rules/language/languages'

/** What is said of commands: before one runs, while it does, and where it can't. */
export interface CommandReplies {
  which: string
  /** `why` is the reason in English, which says also what would work instead. */
  refused: (why: string, reason: string) => string
  broad: string
  /** `why` is what the server says. */
  off: (why: string) => string
  runs: (project: string, folder: string) => string
  expired: string
  otherBuild: string
  otherCommand: string
  noneWaits: string
  inShell: string
  inSandbox: string
  noServer: string
  switchedOff: (server: string) => string
  /** `why` may be empty. */
  declined: (why: string) => string
  notRun: (why: string) => string
  stopped: string
  cutOff: (server: string, ms: number) => string
  goesOn: string
  asks: string
  ran: (command: string, code: number | null | undefined) => string
  nothing: string
  ended: (code: number | null | undefined) => string
}

const english: CommandReplies = {
  which: 'I need the exact command to run - I never guess or suggest one. Please type the command itself.',
  refused: (why) => `I won't run that command - ${why}.`,
  broad:
    "I won't run a broad delete as-is. Please name the exact files or folder to remove, as in rm -r build, and I will show the command back before running it.",
  off: (why) => why,
  runs(project, folder) {
    const place = project ? ` in the project “${project}”` : folder && ` in ${folder}`
    return `Running this command${place}:`
  },
  expired: 'That approval has expired — please give me the command again and I will show it back for approval.',
  otherBuild: 'That approval was for a different build, so I will not run it. Please give me the command again.',
  otherCommand:
    'That approval no longer matches the command I showed you, so I will not run it. Please give me the command again.',
  noneWaits: 'There is no terminal command waiting for approval in this chat.',
  inShell: 'Running in the shell…',
  inSandbox: 'Running in sandbox…',
  noServer:
    'No execution server is available right now — I tried the fleet node and the Worker relay and neither could be reached. Once a server is up, I will run commands like that for real and answer from the output.',
  switchedOff: (server) => `The code runner on ${server} has execution switched off, so the command was not run.`,
  declined: (why) => why || 'I did not run the command — sharing it with the code runner was declined.',
  notRun: (why) => why || 'The shell command did not run.',
  stopped: 'Stopped — the command was stopped before it finished.',
  cutOff: (server, ms) =>
    `The command did not finish on ${server} — it may have hit the ${ms} ms timeout, or the runner dropped it. It may still be running there, so I cannot say what changed.`,
  goesOn: 'It is still running. Its output goes on below, and the next command can run beside it.',
  asks: 'The program waits for an answer. Type it below its output.',
  ran: (command, code) =>
    typeof code === 'number'
      ? `Ran ${command} (exit ${code}):`
      : `Ran ${command} — no exit status came back, so I can't confirm it succeeded. Output:`,
  nothing: '(no output)',
  ended(code) {
    if (code === 0) return 'The command has ended.'
    return typeof code === 'number' ? `The command has ended with exit code ${code}.` : 'The command runs no more.'
  },
}

/** By the reason of the safety gate. */
type Ways = Readonly<Record<string, string>>

const ways: Readonly<Record<string, Ways>> = {
  de: {
    'target looks like a secret path':
      'Was ein Befehl zeigt, liest auch ein Modell, deshalb bleiben Dateien mit Schlüsseln zu. Eine Kopie ohne die Schlüssel geht.',
    'piped into a shell': 'Speichere das Skript erst in einer Datei und starte dann diese.',
    'privilege escalation is never run': 'Lass sudo weg: Pakete lassen sich hier auch so installieren.',
    'recursive delete of a system location': 'Nenne die Ordner oder Dateien, die wegsollen.',
    'recursive delete under /': 'Nenne sie von dem Ordner dieses Chats aus, zum Beispiel rm -r build.',
    'redirect into a system directory': 'Schreib in eine Datei im Ordner dieses Chats.',
    'ownership or permission change of an absolute path': 'Nenne die Datei von dem Ordner dieses Chats aus.',
  },
  es: {
    'target looks like a secret path':
      'Lo que muestra un comando lo lee también un modelo, por eso los archivos con claves siguen cerrados. Una copia sin las claves sí vale.',
    'piped into a shell': 'Guarda primero el script en un archivo y ejecuta ese archivo.',
    'privilege escalation is never run': 'Quita sudo: aquí los paquetes se instalan sin él.',
    'recursive delete of a system location': 'Di qué carpetas o archivos hay que borrar.',
    'recursive delete under /': 'Nómbralos desde la carpeta de este chat, como en rm -r build.',
    'redirect into a system directory': 'Escribe en un archivo de la carpeta de este chat.',
    'ownership or permission change of an absolute path': 'Nombra el archivo desde la carpeta de este chat.',
  },
  fr: {
    'target looks like a secret path':
      'Ce que montre une commande est aussi lu par un modèle, donc les fichiers avec des clés restent fermés. Une copie sans les clés convient.',
    'piped into a shell': "Enregistre d'abord le script dans un fichier, puis lance ce fichier.",
    'privilege escalation is never run': "Enlève sudo : ici, les paquets s'installent sans lui.",
    'recursive delete of a system location': 'Nomme les dossiers ou fichiers à supprimer.',
    'recursive delete under /': 'Nomme-les à partir du dossier de cette conversation, comme dans rm -r build.',
    'redirect into a system directory': 'Écris dans un fichier du dossier de cette conversation.',
    'ownership or permission change of an absolute path': 'Nomme le fichier à partir du dossier de cette conversation.',
  },
  it: {
    'target looks like a secret path':
      'Quello che mostra un comando lo legge anche un modello, quindi i file con le chiavi restano chiusi. Una copia senza chiavi va bene.',
    'piped into a shell': 'Salva prima lo script in un file, poi esegui quel file.',
    'privilege escalation is never run': 'Togli sudo: qui i pacchetti si installano senza.',
    'recursive delete of a system location': 'Nomina le cartelle o i file da eliminare.',
    'recursive delete under /': 'Nominali a partire dalla cartella di questa chat, come in rm -r build.',
    'redirect into a system directory': 'Scrivi in un file nella cartella di questa chat.',
    'ownership or permission change of an absolute path': 'Nomina il file a partire dalla cartella di questa chat.',
  },
  pt: {
    'target looks like a secret path':
      'O que um comando mostra também é lido por um modelo, por isso arquivos com chaves ficam fechados. Uma cópia sem as chaves serve.',
    'piped into a shell': 'Salve primeiro o script em um arquivo e depois execute esse arquivo.',
    'privilege escalation is never run': 'Tire o sudo: aqui os pacotes se instalam sem ele.',
    'recursive delete of a system location': 'Diga as pastas ou os arquivos que devem sair.',
    'recursive delete under /': 'Cite-os a partir da pasta desta conversa, como em rm -r build.',
    'redirect into a system directory': 'Escreva em um arquivo na pasta desta conversa.',
    'ownership or permission change of an absolute path': 'Cite o arquivo a partir da pasta desta conversa.',
  },
  zh: {
    'target looks like a secret path': '命令显示的内容模型也会读到，所以含密钥的文件不能打开。去掉密钥的副本可以。',
    'piped into a shell': '请先把脚本保存到文件，再运行那个文件。',
    'privilege escalation is never run': '去掉 sudo：这里不用它也能安装软件包。',
    'recursive delete of a system location': '请说明要删除的文件夹或文件。',
    'recursive delete under /': '请用这个聊天文件夹里的相对路径，例如 rm -r build。',
    'redirect into a system directory': '请写入这个聊天文件夹里的文件。',
    'ownership or permission change of an absolute path': '请用这个聊天文件夹里的相对路径。',
  },
}

const refusal = (language: string, line: string) => (_: string, reason: string) =>
  [line, ways[language]![reason]].filter(Boolean).join(language === 'zh' ? '' : ' ')

const replies: Readonly<Record<string, CommandReplies>> = {
  de: {
    which: 'Ich brauche den genauen Befehl, denn ich rate keinen. Schreib ihn mir bitte.',
    refused: refusal('de', 'Diesen Befehl führe ich nicht aus.'),
    broad:
      'So viel auf einmal lösche ich nicht. Nenne mir genau die Dateien oder den Ordner, zum Beispiel rm -r build, dann zeige ich dir den Befehl vorher.',
    off: () => 'Befehle sind auf diesem Server ausgeschaltet.',
    runs: (project, folder) =>
      `Dieser Befehl${project ? ` im Projekt „${project}“` : folder && ` im Ordner ${folder}`}:`,
    expired: 'Das ist zu lange her. Gib mir den Befehl bitte noch einmal, dann zeige ich ihn dir wieder.',
    otherBuild: 'Dein Ja galt einem anderen Projekt, deshalb führe ich das nicht aus. Gib mir den Befehl noch einmal.',
    otherCommand:
      'Dein Ja passt nicht mehr zu dem Befehl, den ich gezeigt habe, deshalb führe ich ihn nicht aus. Gib ihn mir noch einmal.',
    noneWaits: 'In diesem Chat wartet kein Befehl auf dein Ja.',
    inShell: 'Läuft im Terminal…',
    inSandbox: 'Läuft…',
    noServer:
      'Gerade ist kein Server erreichbar, auf dem Befehle laufen. Sobald einer da ist, führe ich sie wirklich aus und antworte mit dem Ergebnis.',
    switchedOff: () => 'Befehle sind auf diesem Server ausgeschaltet, deshalb ist nichts gelaufen.',
    declined: () => 'Der Befehl ist nicht gelaufen, weil du das Senden abgelehnt hast.',
    notRun: () => 'Der Befehl ist nicht gelaufen.',
    stopped: 'Angehalten, bevor der Befehl fertig war.',
    cutOff: () =>
      'Der Befehl wurde nicht fertig, oder die Verbindung ist abgerissen. Vielleicht läuft er noch, deshalb kann ich nicht sagen, was sich geändert hat.',
    goesOn: 'Es läuft noch. Die Ausgabe geht unten weiter, und der nächste Befehl kann daneben laufen.',
    asks: 'Das Programm wartet auf eine Antwort. Gib sie unter der Ausgabe ein.',
    ran: (command, code) =>
      typeof code === 'number'
        ? `${command} ist gelaufen (Ergebnis ${code}):`
        : `${command} ist gelaufen, aber ich weiß nicht, ob es geklappt hat. Ausgabe:`,
    nothing: '(keine Ausgabe)',
    ended: (code) => (code ? `Der Befehl endete mit dem Fehler ${code}.` : 'Der Befehl ist zu Ende.'),
  },
  es: {
    which: 'Necesito el comando exacto, porque no adivino ninguno. Escríbelo, por favor.',
    refused: refusal('es', 'No ejecuto ese comando.'),
    broad:
      'No borro tanto de una vez. Dime exactamente los archivos o la carpeta, como en rm -r build, y te enseño el comando antes.',
    off: () => 'Los comandos están desactivados en este servidor.',
    runs: (project, folder) =>
      `Este comando${project ? ` en el proyecto «${project}»` : folder && ` en la carpeta ${folder}`}:`,
    expired: 'Ha pasado demasiado tiempo. Dame el comando otra vez y te lo enseño de nuevo.',
    otherBuild: 'Tu sí era para otro proyecto, así que no lo ejecuto. Dame el comando otra vez.',
    otherCommand: 'Tu sí ya no corresponde al comando que te enseñé, así que no lo ejecuto. Dámelo otra vez.',
    noneWaits: 'En este chat ningún comando espera tu sí.',
    inShell: 'Ejecutando en la terminal…',
    inSandbox: 'Ejecutando…',
    noServer:
      'Ahora no hay ningún servidor disponible para ejecutar comandos. En cuanto haya uno, los ejecuto de verdad y respondo con el resultado.',
    switchedOff: () => 'Los comandos están desactivados en este servidor, así que no se ha ejecutado nada.',
    declined: () => 'El comando no se ha ejecutado, porque no permitiste enviarlo.',
    notRun: () => 'El comando no se ha ejecutado.',
    stopped: 'Parado antes de que el comando terminara.',
    cutOff: () =>
      'El comando no terminó, o se cortó la conexión. Quizá sigue en marcha, así que no puedo decir qué ha cambiado.',
    goesOn: 'Sigue en marcha. La salida continúa abajo, y el siguiente comando puede ir a la vez.',
    asks: 'El programa espera una respuesta. Escríbela debajo de la salida.',
    ran: (command, code) =>
      typeof code === 'number'
        ? `${command} se ha ejecutado (resultado ${code}):`
        : `${command} se ha ejecutado, pero no sé si salió bien. Salida:`,
    nothing: '(sin salida)',
    ended: (code) => (code ? `El comando terminó con el error ${code}.` : 'El comando ha terminado.'),
  },
  fr: {
    which: "J'ai besoin de la commande exacte, car je n'en devine pas. Écris-la-moi.",
    refused: refusal('fr', "Je n'exécute pas cette commande."),
    broad:
      "Je ne supprime pas autant d'un coup. Dis-moi exactement les fichiers ou le dossier, comme dans rm -r build, et je te montre la commande avant.",
    off: () => 'Les commandes sont désactivées sur ce serveur.',
    runs: (project, folder) =>
      `Cette commande${project ? ` dans le projet « ${project} »` : folder && ` dans le dossier ${folder}`} :`,
    expired: 'Trop de temps a passé. Redonne-moi la commande et je te la montre de nouveau.',
    otherBuild: "Ton oui était pour un autre projet, alors je ne l'exécute pas. Redonne-moi la commande.",
    otherCommand: "Ton oui ne correspond plus à la commande montrée, alors je ne l'exécute pas. Redonne-la-moi.",
    noneWaits: "Aucune commande n'attend ton oui dans cette conversation.",
    inShell: 'En cours dans le terminal…',
    inSandbox: 'En cours…',
    noServer:
      "Aucun serveur n'est disponible pour exécuter des commandes. Dès qu'il y en a un, je les exécute vraiment et je réponds avec le résultat.",
    switchedOff: () => "Les commandes sont désactivées sur ce serveur, alors rien n'a été exécuté.",
    declined: () => "La commande n'a pas été exécutée, car tu n'as pas permis de l'envoyer.",
    notRun: () => "La commande n'a pas été exécutée.",
    stopped: 'Arrêté avant la fin de la commande.',
    cutOff: () =>
      "La commande n'est pas allée au bout, ou la connexion a été coupée. Elle tourne peut-être encore, alors je ne peux pas dire ce qui a changé.",
    goesOn: 'Elle tourne encore. La sortie continue en dessous, et la commande suivante peut tourner à côté.',
    asks: 'Le programme attend une réponse. Écris-la sous la sortie.',
    ran: (command, code) =>
      typeof code === 'number'
        ? `${command} a été exécuté (résultat ${code}) :`
        : `${command} a été exécuté, mais je ne sais pas si ça a marché. Sortie :`,
    nothing: '(aucune sortie)',
    ended: (code) => (code ? `La commande s'est terminée avec l'erreur ${code}.` : 'La commande est terminée.'),
  },
  it: {
    which: 'Mi serve il comando esatto, perché non ne indovino nessuno. Scrivimelo.',
    refused: refusal('it', 'Non eseguo quel comando.'),
    broad:
      'Non elimino così tanto in una volta. Dimmi esattamente i file o la cartella, come in rm -r build, e prima ti mostro il comando.',
    off: () => 'I comandi sono disattivati su questo server.',
    runs: (project, folder) =>
      `Questo comando${project ? ` nel progetto «${project}»` : folder && ` nella cartella ${folder}`}:`,
    expired: 'È passato troppo tempo. Dammi di nuovo il comando e te lo mostro ancora.',
    otherBuild: 'Il tuo sì era per un altro progetto, quindi non lo eseguo. Dammi di nuovo il comando.',
    otherCommand:
      'Il tuo sì non corrisponde più al comando che ti ho mostrato, quindi non lo eseguo. Dammelo di nuovo.',
    noneWaits: 'In questa chat nessun comando aspetta il tuo sì.',
    inShell: 'In corso nel terminale…',
    inSandbox: 'In corso…',
    noServer:
      'Adesso non c’è nessun server disponibile per eseguire comandi. Appena ce n’è uno, li eseguo davvero e rispondo con il risultato.',
    switchedOff: () => 'I comandi sono disattivati su questo server, quindi non è stato eseguito niente.',
    declined: () => 'Il comando non è stato eseguito, perché non hai permesso di inviarlo.',
    notRun: () => 'Il comando non è stato eseguito.',
    stopped: 'Fermato prima che il comando finisse.',
    cutOff: () =>
      'Il comando non è arrivato alla fine, o la connessione è caduta. Forse è ancora in corso, quindi non so dire che cosa è cambiato.',
    goesOn: 'È ancora in corso. L’output continua sotto, e il prossimo comando può andare in parallelo.',
    asks: 'Il programma aspetta una risposta. Scrivila sotto l’output.',
    ran: (command, code) =>
      typeof code === 'number'
        ? `${command} è stato eseguito (risultato ${code}):`
        : `${command} è stato eseguito, ma non so se è riuscito. Output:`,
    nothing: '(nessun output)',
    ended: (code) => (code ? `Il comando è finito con l’errore ${code}.` : 'Il comando è finito.'),
  },
  pt: {
    which: 'Preciso do comando exato, porque não adivinho nenhum. Escreva-o, por favor.',
    refused: refusal('pt', 'Não executo esse comando.'),
    broad:
      'Não apago tanto de uma vez. Diga exatamente os arquivos ou a pasta, como em rm -r build, e eu mostro o comando antes.',
    off: () => 'Os comandos estão desativados neste servidor.',
    runs: (project, folder) => `Este comando${project ? ` no projeto “${project}”` : folder && ` na pasta ${folder}`}:`,
    expired: 'Passou tempo demais. Dê o comando de novo e eu mostro outra vez.',
    otherBuild: 'O seu sim era para outro projeto, então não executo. Dê o comando de novo.',
    otherCommand: 'O seu sim não corresponde mais ao comando que mostrei, então não executo. Dê-o de novo.',
    noneWaits: 'Nesta conversa nenhum comando espera o seu sim.',
    inShell: 'Executando no terminal…',
    inSandbox: 'Executando…',
    noServer:
      'Agora não há nenhum servidor disponível para executar comandos. Assim que houver um, eu os executo de verdade e respondo com o resultado.',
    switchedOff: () => 'Os comandos estão desativados neste servidor, então nada foi executado.',
    declined: () => 'O comando não foi executado, porque você não permitiu o envio.',
    notRun: () => 'O comando não foi executado.',
    stopped: 'Parado antes de o comando terminar.',
    cutOff: () =>
      'O comando não chegou ao fim, ou a conexão caiu. Talvez ainda esteja rodando, então não sei dizer o que mudou.',
    goesOn: 'Ainda está rodando. A saída continua abaixo, e o próximo comando pode rodar ao lado.',
    asks: 'O programa espera uma resposta. Escreva-a abaixo da saída.',
    ran: (command, code) =>
      typeof code === 'number'
        ? `${command} foi executado (resultado ${code}):`
        : `${command} foi executado, mas não sei se deu certo. Saída:`,
    nothing: '(sem saída)',
    ended: (code) => (code ? `O comando terminou com o erro ${code}.` : 'O comando terminou.'),
  },
  zh: {
    which: '我需要准确的命令，不会自己猜。请把命令写出来。',
    refused: refusal('zh', '我不运行这条命令。'),
    broad: '我不会一次删除这么多。请准确说明文件或文件夹，例如 rm -r build，我会先把命令给你看。',
    off: () => '这台服务器上关闭了命令功能。',
    runs: (project, folder) => `${project ? `在项目“${project}”中` : folder && `在文件夹 ${folder} 中`}运行这条命令：`,
    expired: '时间过去太久了。请再给我一次命令，我会重新给你看。',
    otherBuild: '你同意的是另一个项目，所以我不运行它。请再给我一次命令。',
    otherCommand: '你同意的命令和我给你看的已经不一致，所以我不运行它。请再给我一次。',
    noneWaits: '这个聊天里没有等待你同意的命令。',
    inShell: '正在终端中运行…',
    inSandbox: '正在运行…',
    noServer: '现在没有可以运行命令的服务器。一旦有了，我会真正运行命令，并根据输出回答。',
    switchedOff: () => '这台服务器上关闭了命令功能，所以没有运行。',
    declined: () => '命令没有运行，因为你没有允许发送它。',
    notRun: () => '命令没有运行。',
    stopped: '命令在完成之前已停止。',
    cutOff: () => '命令没有运行完，或者连接断开了。它可能还在运行，所以我无法说明有什么变化。',
    goesOn: '它还在运行。输出会在下面继续，下一条命令可以同时运行。',
    asks: '程序在等待回答。请在输出下方输入。',
    ran: (command, code) =>
      typeof code === 'number' ? `已运行 ${command}（结果 ${code}）：` : `已运行 ${command}，但不确定是否成功。输出：`,
    nothing: '（没有输出）',
    ended: (code) => (code ? `命令结束，错误代码 ${code}。` : '命令已结束。'),
  },
}

/** In the language that the user writes here. */
export function commandRepliesIn({ messages }: Pick<Chat, 'messages'>): CommandReplies {
  return replies[latestTongue(messages) ?? ''] ?? english
}

/** Puts another sentence in the place of the one that says how far a command is, whatever language that is in. */
export function toldAnew(text: string, now: string): string {
  return [english, ...Object.values(replies)].reduce(
    (told, { goesOn, asks }) => told.replace(goesOn, () => now).replace(asks, () => now),
    text,
  )
}
