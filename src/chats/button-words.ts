import type { Chat, Message } from '#core/records'
import { tongueBefore } from '#rules/language/languages'

/** What stands on the cards and buttons of an answer: they speak its language. */
export interface ButtonWords {
  download: string
  tryIt: string
  files: string
  lookAt: string
  /** Pressing it says it. */
  tryAgain: string
  creating: string
  notCreated: string
  kinds: { word: string; slides: string; sheet: string; pdf: string; zip: string; file: string }
  output: string
  noOutput: string
  runIt: string
  dontRun: string
  saidYes: string
  wasNotRun: string
  running: string
  inBackground: string
  stop: string
  answer: string
  send: string
}

const english: ButtonWords = {
  download: 'Download',
  tryIt: 'Try it',
  files: 'Look at the files',
  lookAt: 'Look at it',
  tryAgain: 'Try again',
  creating: 'Creating file…',
  notCreated: 'Could not create this file',
  kinds: {
    word: 'Word document',
    slides: 'PowerPoint presentation',
    sheet: 'Excel workbook',
    pdf: 'PDF document',
    zip: 'ZIP archive',
    file: 'File',
  },
  output: 'Terminal output',
  noOutput: '(no output)',
  runIt: 'Run it',
  dontRun: 'Don’t run it',
  saidYes: 'You said yes.',
  wasNotRun: 'It was not run.',
  running: 'Running…',
  inBackground: 'It went on running in the background.',
  stop: 'Stop',
  answer: 'Answer the program',
  send: 'Send',
}

const words: Readonly<Record<string, ButtonWords>> = {
  de: {
    download: 'Herunterladen',
    tryIt: 'Ausprobieren',
    files: 'Dateien ansehen',
    lookAt: 'Ansehen',
    tryAgain: 'Noch einmal versuchen',
    creating: 'Die Datei entsteht…',
    notCreated: 'Die Datei ließ sich nicht erstellen',
    kinds: {
      word: 'Word-Dokument',
      slides: 'PowerPoint-Präsentation',
      sheet: 'Excel-Datei',
      pdf: 'PDF-Dokument',
      zip: 'ZIP-Archiv',
      file: 'Datei',
    },
    output: 'Ausgabe',
    noOutput: '(keine Ausgabe)',
    runIt: 'Ausführen',
    dontRun: 'Nicht ausführen',
    saidYes: 'Du hast Ja gesagt.',
    wasNotRun: 'Nicht ausgeführt.',
    running: 'Läuft…',
    inBackground: 'Es lief im Hintergrund weiter.',
    stop: 'Anhalten',
    answer: 'Dem Programm antworten',
    send: 'Senden',
  },
  es: {
    download: 'Descargar',
    tryIt: 'Probar',
    files: 'Ver los archivos',
    lookAt: 'Verlo',
    tryAgain: 'Intentarlo otra vez',
    creating: 'Creando el archivo…',
    notCreated: 'No se ha podido crear el archivo',
    kinds: {
      word: 'Documento de Word',
      slides: 'Presentación de PowerPoint',
      sheet: 'Archivo de Excel',
      pdf: 'Documento PDF',
      zip: 'Archivo ZIP',
      file: 'Archivo',
    },
    output: 'Salida',
    noOutput: '(sin salida)',
    runIt: 'Ejecutar',
    dontRun: 'No ejecutar',
    saidYes: 'Has dicho que sí.',
    wasNotRun: 'No se ejecutó.',
    running: 'En marcha…',
    inBackground: 'Siguió en segundo plano.',
    stop: 'Parar',
    answer: 'Responder al programa',
    send: 'Enviar',
  },
  fr: {
    download: 'Télécharger',
    tryIt: 'Essayer',
    files: 'Voir les fichiers',
    lookAt: 'Voir',
    tryAgain: 'Réessayer',
    creating: 'Création du fichier…',
    notCreated: "Le fichier n'a pas pu être créé",
    kinds: {
      word: 'Document Word',
      slides: 'Présentation PowerPoint',
      sheet: 'Fichier Excel',
      pdf: 'Document PDF',
      zip: 'Archive ZIP',
      file: 'Fichier',
    },
    output: 'Sortie',
    noOutput: '(aucune sortie)',
    runIt: 'Exécuter',
    dontRun: 'Ne pas exécuter',
    saidYes: 'Tu as dit oui.',
    wasNotRun: 'Non exécutée.',
    running: 'En cours…',
    inBackground: 'Elle a continué en arrière-plan.',
    stop: 'Arrêter',
    answer: 'Répondre au programme',
    send: 'Envoyer',
  },
  it: {
    download: 'Scarica',
    tryIt: 'Prova',
    files: 'Guarda i file',
    lookAt: 'Guarda',
    tryAgain: 'Riprova',
    creating: 'Creo il file…',
    notCreated: 'Non si è potuto creare il file',
    kinds: {
      word: 'Documento Word',
      slides: 'Presentazione PowerPoint',
      sheet: 'File Excel',
      pdf: 'Documento PDF',
      zip: 'Archivio ZIP',
      file: 'File',
    },
    output: 'Output',
    noOutput: '(nessun output)',
    runIt: 'Esegui',
    dontRun: 'Non eseguire',
    saidYes: 'Hai detto di sì.',
    wasNotRun: 'Non eseguito.',
    running: 'In corso…',
    inBackground: 'È andato avanti in sottofondo.',
    stop: 'Ferma',
    answer: 'Rispondi al programma',
    send: 'Invia',
  },
  pt: {
    download: 'Baixar',
    tryIt: 'Testar',
    files: 'Ver os arquivos',
    lookAt: 'Ver',
    tryAgain: 'Tentar de novo',
    creating: 'Criando o arquivo…',
    notCreated: 'Não foi possível criar o arquivo',
    kinds: {
      word: 'Documento do Word',
      slides: 'Apresentação do PowerPoint',
      sheet: 'Arquivo do Excel',
      pdf: 'Documento PDF',
      zip: 'Arquivo ZIP',
      file: 'Arquivo',
    },
    output: 'Saída',
    noOutput: '(sem saída)',
    runIt: 'Executar',
    dontRun: 'Não executar',
    saidYes: 'Você disse sim.',
    wasNotRun: 'Não foi executado.',
    running: 'Em andamento…',
    inBackground: 'Continuou em segundo plano.',
    stop: 'Parar',
    answer: 'Responder ao programa',
    send: 'Enviar',
  },
  zh: {
    download: '下载',
    tryIt: '试用',
    files: '查看文件',
    lookAt: '查看',
    tryAgain: '再试一次',
    creating: '正在创建文件…',
    notCreated: '无法创建这个文件',
    kinds: {
      word: 'Word 文档',
      slides: 'PowerPoint 演示文稿',
      sheet: 'Excel 表格',
      pdf: 'PDF 文档',
      zip: 'ZIP 压缩包',
      file: '文件',
    },
    output: '终端输出',
    noOutput: '（没有输出）',
    runIt: '运行',
    dontRun: '不运行',
    saidYes: '你同意了。',
    wasNotRun: '没有运行。',
    running: '正在运行…',
    inBackground: '它在后台继续运行。',
    stop: '停止',
    answer: '回答程序',
    send: '发送',
  },
}

/** In the language that the user wrote before this message: a later one in another language doesn't change it. */
export function buttonWordsOf(message: Message, chat: Pick<Chat, 'messages'> | undefined): ButtonWords {
  return words[(chat && tongueBefore(message, chat.messages)) ?? ''] ?? english
}
