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
  /** Below a file, what becomes of it. */
  asPdf: string
  pdfOfText: string
  madeAgain: string
  elsewhere: string
  comesBack: string
  gone: string
  madeOn: (date: string) => string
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
  asPdf: 'Save as PDF',
  pdfOfText: 'Saved as a PDF from the text in this file',
  madeAgain: 'Made again from its text',
  elsewhere: 'Not on this device — ask me to recreate it',
  comesBack: 'Saved — restoring the download…',
  gone: 'No longer available — ask me to recreate it',
  madeOn: (date) => `Made ${date} — files from a chat are kept only in that session. Ask me to recreate it.`,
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
    asPdf: 'Als PDF speichern',
    pdfOfText: 'Als PDF aus dem Text dieser Datei',
    madeAgain: 'Aus dem Text neu erstellt',
    elsewhere: 'Nicht auf diesem Gerät – ich kann sie neu erstellen',
    comesBack: 'Gespeichert – der Download kommt gleich zurück…',
    gone: 'Nicht mehr da – ich kann sie neu erstellen',
    madeOn: (date) =>
      `Vom ${date}. Dateien aus einem Chat bleiben nur bis zum Schließen der Seite. Ich kann sie neu erstellen.`,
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
    asPdf: 'Guardar como PDF',
    pdfOfText: 'En PDF a partir del texto de este archivo',
    madeAgain: 'Creado de nuevo a partir de su texto',
    elsewhere: 'No está en este dispositivo: puedo volver a crearlo',
    comesBack: 'Guardado: recuperando la descarga…',
    gone: 'Ya no está disponible: puedo volver a crearlo',
    madeOn: (date) =>
      `Del ${date}. Los archivos de un chat solo se conservan hasta cerrar la página. Puedo volver a crearlo.`,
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
    asPdf: 'Enregistrer en PDF',
    pdfOfText: 'En PDF à partir du texte de ce fichier',
    madeAgain: 'Refait à partir de son texte',
    elsewhere: 'Absent de cet appareil : je peux le refaire',
    comesBack: 'Enregistré : le téléchargement revient…',
    gone: 'Plus disponible : je peux le refaire',
    madeOn: (date) =>
      `Du ${date}. Les fichiers d'un chat ne sont gardés que jusqu'à la fermeture de la page. Je peux le refaire.`,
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
    asPdf: 'Salva come PDF',
    pdfOfText: 'In PDF dal testo di questo file',
    madeAgain: 'Ricreato dal suo testo',
    elsewhere: 'Non è su questo dispositivo: posso ricrearlo',
    comesBack: 'Salvato: recupero il download…',
    gone: 'Non più disponibile: posso ricrearlo',
    madeOn: (date) => `Del ${date}. I file di una chat restano solo finché la pagina è aperta. Posso ricrearlo.`,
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
    asPdf: 'Salvar como PDF',
    pdfOfText: 'Em PDF a partir do texto deste arquivo',
    madeAgain: 'Refeito a partir do texto',
    elsewhere: 'Não está neste dispositivo: posso refazê-lo',
    comesBack: 'Salvo: recuperando o download…',
    gone: 'Não está mais disponível: posso refazê-lo',
    madeOn: (date) => `De ${date}. Os arquivos de um chat só ficam guardados até a página fechar. Posso refazê-lo.`,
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
    asPdf: '保存为 PDF',
    pdfOfText: '根据此文件的文字生成 PDF',
    madeAgain: '已根据文字重新生成',
    elsewhere: '不在这台设备上，我可以重新生成',
    comesBack: '已保存，正在恢复下载…',
    gone: '已不可用，我可以重新生成',
    madeOn: (date) => `${date} 生成。聊天中的文件只保留到页面关闭为止，我可以重新生成。`,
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
