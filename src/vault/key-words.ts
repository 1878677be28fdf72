import type { KeyCardWords } from '#chats/message-fields'
import { tongueOf } from '#rules/language/languages'

const words: Readonly<Record<string, (name: string) => KeyCardWords>> = {
  de: (name) => ({
    label: `Schlüssel für ${name}`,
    placeholder: 'Schlüssel hier einfügen',
    save: 'Schlüssel speichern',
    replace: 'Schlüssel ersetzen',
    saving: 'Speichert…',
    remove: 'Entfernen',
    confirm: 'Wirklich entfernen',
    cancel: 'Abbrechen',
    removed: `Der Schlüssel für ${name} ist entfernt.`,
    notSaved: 'Der Schlüssel ließ sich nicht speichern. Prüf ihn und versuch es noch einmal.',
    notRemoved: 'Der Schlüssel ließ sich nicht entfernen. Versuch es noch einmal.',
  }),
  es: (name) => ({
    label: `Clave de ${name}`,
    placeholder: 'Pega aquí la clave',
    save: 'Guardar clave',
    replace: 'Cambiar clave',
    saving: 'Guardando…',
    remove: 'Quitar',
    confirm: 'Quitar de verdad',
    cancel: 'Cancelar',
    removed: `La clave de ${name} se ha quitado.`,
    notSaved: 'No se ha podido guardar la clave. Revísala e inténtalo de nuevo.',
    notRemoved: 'No se ha podido quitar la clave. Inténtalo de nuevo.',
  }),
  fr: (name) => ({
    label: `Clé pour ${name}`,
    placeholder: 'Colle la clé ici',
    save: 'Enregistrer la clé',
    replace: 'Remplacer la clé',
    saving: 'Enregistrement…',
    remove: 'Retirer',
    confirm: 'Confirmer le retrait',
    cancel: 'Annuler',
    removed: `La clé pour ${name} est retirée.`,
    notSaved: "La clé n'a pas pu être enregistrée. Vérifie-la et réessaie.",
    notRemoved: "La clé n'a pas pu être retirée. Réessaie.",
  }),
  it: (name) => ({
    label: `Chiave per ${name}`,
    placeholder: 'Incolla qui la chiave',
    save: 'Salva la chiave',
    replace: 'Sostituisci la chiave',
    saving: 'Salvataggio…',
    remove: 'Rimuovi',
    confirm: 'Conferma la rimozione',
    cancel: 'Annulla',
    removed: `La chiave per ${name} è stata rimossa.`,
    notSaved: 'Non è stato possibile salvare la chiave. Controllala e riprova.',
    notRemoved: 'Non è stato possibile rimuovere la chiave. Riprova.',
  }),
  pt: (name) => ({
    label: `Chave de ${name}`,
    placeholder: 'Cole a chave aqui',
    save: 'Salvar chave',
    replace: 'Trocar chave',
    saving: 'Salvando…',
    remove: 'Remover',
    confirm: 'Confirmar remoção',
    cancel: 'Cancelar',
    removed: `A chave de ${name} foi removida.`,
    notSaved: 'Não foi possível salvar a chave. Confira e tente de novo.',
    notRemoved: 'Não foi possível remover a chave. Tente de novo.',
  }),
  zh: (name) => ({
    label: `${name} 的密钥`,
    placeholder: '在此粘贴密钥',
    save: '保存密钥',
    replace: '更换密钥',
    saving: '正在保存…',
    remove: '移除',
    confirm: '确认移除',
    cancel: '取消',
    removed: `${name} 的密钥已移除。`,
    notSaved: '密钥没有保存成功。请检查后再试。',
    notRemoved: '密钥没有移除成功。请再试一次。',
  }),
}

/** What stands on the card for a key, in the language of what the user has said. Nothing where that is English. */
export function keyWords(said: string, name: string): { words?: KeyCardWords } {
  const own = words[tongueOf(said)]
  return own ? { words: own(name) } : {}
}
