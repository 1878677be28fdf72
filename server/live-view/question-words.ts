/** What stands around a site's own question, beside its words. */
export interface QuestionWords {
  /**
   * A function and not a piece of text, so that each language decides where the name stands in its
   * sentence. `who` goes in just as it is given.
   */
  asks(who: string): string
  says(who: string): string
  page: string
  yes: string
  no: string
  field: string
  stopped: string
  again: string
}

/**
 * Has to be complete: it takes the place of a whole language that isn't in `languages`, and never
 * fills in single words.
 */
const english: QuestionWords = {
  asks: (who) => `${who} asks`,
  says: (who) => `${who} says`,
  page: 'This page',
  yes: 'OK',
  no: 'Cancel',
  field: 'Your answer',
  stopped: 'This page has stopped working. It may have needed more memory than there is.',
  again: 'Open it again',
}

/**
 * The keys are two small letters, as `questionWords` cuts the language down to its first two
 * characters and looks that up as it stands: "pt-BR" finds `pt`, while "nl" or "DE" finds nothing
 * and gets `english`. A longer key such as "pt-BR" would never be found.
 */
const languages: Readonly<Record<string, QuestionWords>> = {
  de: {
    asks: (who) => `${who} fragt`,
    says: (who) => `${who} meldet`,
    page: 'Diese Seite',
    yes: 'OK',
    no: 'Abbrechen',
    field: 'Deine Antwort',
    stopped: 'Diese Seite geht nicht mehr. Vielleicht hat sie mehr Speicher gebraucht, als da ist.',
    again: 'Noch einmal öffnen',
  },
  es: {
    asks: (who) => `${who} pregunta`,
    says: (who) => `${who} dice`,
    page: 'Esta página',
    yes: 'OK',
    no: 'Cancelar',
    field: 'Tu respuesta',
    stopped: 'Esta página ha dejado de funcionar. Quizá necesitaba más memoria de la que hay.',
    again: 'Abrirla otra vez',
  },
  fr: {
    asks: (who) => `${who} demande`,
    says: (who) => `${who} indique`,
    page: 'Cette page',
    yes: 'OK',
    no: 'Annuler',
    field: 'Ta réponse',
    stopped: 'Cette page ne fonctionne plus. Il lui fallait peut-être plus de mémoire qu’il n’y en a.',
    again: 'La rouvrir',
  },
  it: {
    asks: (who) => `${who} chiede`,
    says: (who) => `${who} dice`,
    page: 'Questa pagina',
    yes: 'OK',
    no: 'Annulla',
    field: 'La tua risposta',
    stopped: 'Questa pagina non funziona più. Forse le serviva più memoria di quella che c’è.',
    again: 'Riaprila',
  },
  pt: {
    asks: (who) => `${who} pergunta`,
    says: (who) => `${who} diz`,
    page: 'Esta página',
    yes: 'OK',
    no: 'Cancelar',
    field: 'Sua resposta',
    stopped: 'Esta página parou de funcionar. Talvez precisasse de mais memória do que há.',
    again: 'Abrir de novo',
  },
  zh: {
    // "zh-CN" and "zh-TW" both end up here, as nothing after the first two letters counts. With
    // "example.com" this gives "example.com 询问".
    asks: (who) => `${who} 询问`,
    says: (who) => `${who} 提示`,
    page: '此页面',
    yes: '确定',
    no: '取消',
    field: '你的回答',
    stopped: '此页面已停止工作，可能是内存不足。',
    again: '重新打开',
  },
}

/** English where there are none. */
export const questionWords = (language: string): QuestionWords => languages[language.slice(0, 2)] ?? english
