/**
 * Words that people use for one thing, also in another language: "the gift ideas" are called "Presents", and a "Vertrag" is a contract.
 * Small letters without accents.
 */
const inGroups = (lines: string) =>
  lines
    .trim()
    .split('\n')
    .map((words) => words.split(' '))

/**
 * These rows are spread into `groups` below as the very same arrays, so a paper word is found
 * through `areOneThing` like any other. Within a row exactly one blank parts the words: a second
 * one would add an empty word, and then a bare "s" or "en" would lose its ending and match that
 * row.
 */
export const papers: readonly string[][] = inGroups(`
contract vertrag contrato contrat contratto agreement lease
invoice bill rechnung factura facture fattura fatura
form formular antrag formulario formulaire modulo
letter brief anschreiben carta lettre lettera
cv resume lebenslauf curriculum curriculo
offer quote angebot oferta presupuesto offre devis offerta preventivo
receipt quittung beleg recibo recu ricevuta
report bericht informe rapport relazione relatorio
scan scanned gescannt escaneado scansione digitalizado`)

const groups = [
  ...papers,
  ...inGroups(`
gift present geschenk regalo cadeau presente
mum mom mummy mother mama mutter mutti madre maman mere mamma mae
dad daddy father papa vater vati padre pere babbo pai
gran granny grandma grandmother nan nana oma grossmutter abuela mamie nonna avo vovo
grandpa grandad granddad grandfather opa grossvater abuelo papy nonno
kid child children kinder nino enfant bambino crianca petits
doctor gp arzt medico docteur medecin dottore
dentist zahnarzt dentista dentiste
vet tierarzt veterinario veterinaire
hairdresser haircut barber friseur haarschnitt peluquero peluqueria coiffeur parrucchiere cabeleireiro
call ring phone anrufen telefonieren llamar appeler telefonare chiamare ligar
trip holiday vacation travel reise urlaub ferien viaje vacaciones voyage vacances viaggio vacanza viagem ferias
birthday bday geburtstag cumpleanos cumple anniversaire anniv compleanno aniversario
dinner supper abendessen cena diner jantar
lunch mittagessen almuerzo dejeuner pranzo almoco
breakfast fruhstuck desayuno colazione
groceries shopping einkauf einkaufen compra courses spesa compras
car auto coche voiture macchina carro
bike bicycle fahrrad bici bicicleta velo bicicletta
flat apartment wohnung piso appartement appart appartamento apartamento
rent miete alquiler loyer affitto aluguel renda
rubbish trash garbage bins mull basura poubelle spazzatura lixo
school schule colegio escuela ecole scuola escola
gym fitness fitnessstudio gimnasio palestra ginasio academia
exam test prufung klausur examen esame exame
ticket fahrkarte entrada billet biglietto bilhete
wifi wlan
password passwort kennwort contrasena
film movie kino pelicula cine cinema
medicine meds pills medication medikamente tabletten pastillas medicinas medicaments medicine remedios`),
]

/**
 * From a word to the groups it stands in. The values are the arrays of `groups` themselves, not
 * copies, because `areOneThing` tells groups apart by identity.
 */
const byWord = new Map<string, readonly string[][]>()
// A word adds its group to those it already has, so one with two meanings would keep both.
// "medicine" stands twice in its row and therefore lists that group twice, which changes no
// answer.
for (const group of groups) for (const word of group) byWord.set(word, [...(byWord.get(word) ?? []), group])

/** Also of "presents" and "Rechnungen". */
const groupsOf = (word: string) =>
  ['', 's', 'es', 'n', 'en', 'e'].flatMap((end) =>
    word.endsWith(end) ? (byWord.get(word.slice(0, word.length - end.length)) ?? []) : [],
  )

/**
 * Both words are looked up as written, so they have to come in small letters without accents, as
 * the rows are. "rechnungen" isn't listed, but without "en" it is "rechnung", which shares a row
 * with "invoice". A word of no group is not even one thing with itself: two equal unknown words
 * give false.
 */
export function areOneThing(one: string, other: string): boolean {
  const there = groupsOf(one)
  // `includes` compares arrays by reference, which works since both lookups draw on the same map.
  // When the first word has no group, the second is not looked up.
  return there.length > 0 && groupsOf(other).some((group) => there.includes(group))
}
