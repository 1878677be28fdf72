import { sentencesOf } from '#rules/answers/deed-claims'
import { listed } from '#rules/phrases'
import { amountsIn } from '#rules/records/amounts'

/** They name how words begin. */
const begun = (list: string, more: string): string =>
  `(?:(?<!\\p{L})(?:${listed(list.replace(/\s*\n\s*/g, ' ')).join('|')})\\p{L}*|${more})`

/** By these somebody owes money, or has a contract more or less. */
const binding = begun(
  `accept, agree, sign, approv, confirm, order, buy, book, tak, sell, renew, extend, end, cancel, terminat, guarant, subscri, pay, paid, transfer, wire, wiring, refund, reimburs, lend, donat, invest, owe, fine with, fine for, ok with, okay with, good for,
  nehm, nimm, annehm, akzept, unterschr, bestätig, bestell, kauf, buch, verkauf, verläng, kündig, beend, garant, abonn, zahl, bezahl, überweis, überwies, erstatt, leih, spend, schuld, zusag, zustimm, stimm, einverstanden, in ordnung,
  acept, firm, pid, compr, reserv, vend, renuev, renov, rescind, me parece bien, de acuerdo, pag, transf, prest,
  accett, conferm, ordin, prenot, rinnov, disd, va bene, bonific, aceit, assin, encomend, concord, tudo bem,
  accord, d['’]accord, command, achèt, achet, résili, prolong, prend, me convient, paie, paye, rembours, vers, vire, prêt`,
  '接受|同意|签|付|转账|汇|买|订|取消|续',
)
const matter = begun(
  `contract, agreement, lease, offer, quote, terms, condition, price, proposal, subscription, membership, insurance, loan, fee, invoice, damage, costs,
  abo, angebot, kredit, versicherung, mitgliedschaft, bedingung, gebühr, preis, rechnung, schaden, kosten,
  ofert, condicion, precio, presupuest, suscripci, préstam, seguro, cuota, factur, contrat, bail, offre, devis, prix, assurance, dommage,
  contratt, offert, preventiv, condizion, prezz, abbonament, prestit, assicurazion, fattur, propost, condiç, preço, orçament, assinatura, empréstim, fatura`,
  'vertr[aä]g|合同|协议|报价|条款|价格|订阅|贷款|保险|账单',
)
/** "I give up the flat", "Ich trete von der Stelle zurück": whoever writes that no longer has what was theirs. */
const givingUp = new RegExp(
  begun(
    `give up, giving up, giv(?:e|ing) the [^.!?]* up, mov(?:e|ing) out, vacat, resign, quit, relinquish, forgo, surrender, withdraw,
    aufgeb, aufzugeb, ausziehe, räume, zurücktret, überlass, verzicht, renunci, cedo, cedemos, abandon, desocup, renonc, cède, cédons, libér, libèr,
    rinunci, cediamo, abbandon`,
    '(?<!\\p{L})(?:gebe?n? [^.!?]* auf|ziehe?n? [^.!?]* aus|trete?n? [^.!?]* zurück)(?!\\p{L})|放弃|搬出|辞去|转让',
  ),
  'iu',
)
const held = new RegExp(
  begun(
    `flat, apartment, house, room, job, post, position, seat, place, right, claim, share, deposit, custody, inheritance,
    wohnung, haus, zimmer, stelle, platz, recht, anspr, anteil, kaution, sorgerecht, erbe, piso, casa, habitaci, puesto, plaza, derecho, reclamaci, fianza, herencia,
    appartement, logement, maison, chambre, poste, place, droit, caution, héritage, appartament, stanza, posto, diritt, cauzion, eredit,
    apartament, quarto, emprego, lugar, direit, cauç, heranç`,
    '房|工作|职位|权利|押金|份额|抚养权',
  ),
  'iu',
)

/** These say it all: "The money is on its way", "I waive the deposit". */
const alone = new RegExp(
  begun(
    `money(?:['’]s| is) on its way, keep the (?:deposit|money), waiv, guarantor, my (?:approval|consent), at my expense, consider it (?:signed|sold|paid),
    geld (?:ist )?unterwegs, verzichte auf, bürge, auf meine kosten, dinero (?:ya )?está en camino, renuncio, avalista, corre de mi cuenta,
    argent est en route, je renonce, porte garant, à mes frais, soldi sono in arrivo, rinuncio, faccio da garante, a mie spese,
    dinheiro (?:já )?está a caminho, fiador, por minha conta`,
    '钱已经在路上|我放弃|担保|费用由我',
  ),
  'iu',
)
const eachBinding = new RegExp(binding, 'giu')
const aMatter = new RegExp(matter, 'iu')
const self = /(?<!\p{L})(?:i|we|me|us|my|our|ich|wir|mir|mich|uns|mein\p{L}*|je|j|nous|me|moi|mi|por mim)(?!\p{L})|我/iu
/** "Acepto", "pagherò", "aceitamos" need no word for it. */
const inFirstPerson = /(?:o|é|ò|ei|mos|mo)$/iu
const negated =
  /n['’]t(?!\p{L})|(?<!\p{L})(?:not|never|cannot|nicht|kein\p{L}*|nie|no|nunca|ne|pas|jamais|non|mai|não)(?!\p{L})|[不没]/iu

/** Without "I’d rather not pay more", in “I’d rather not pay more, but I accept the new fee”. */
const affirmed = (sentence: string): string =>
  sentence
    .split(/(?<=[,;，；])/)
    .filter((part) => !negated.test(part))
    .join('')

/** "I gladly accept the contract", "I’ll transfer 320 euros": what a writer is held to. */
export const commitmentsIn = (text: string): string[] =>
  text.split('\n').flatMap((line) =>
    sentencesOf(line).filter((sentence) => {
      const told = affirmed(sentence)
      const isAsked = /[?？]\s*$/.test(sentence)
      const bound = isAsked ? [] : (told.match(eachBinding) ?? [])
      const isOwn = bound.length > 0 && (self.test(told) || bound.some((word) => inFirstPerson.test(word)))
      const isHeld = isOwn && (aMatter.test(told) || moneyIn(told).length > 0)
      const [given = ''] = (!isAsked && held.test(told) && givingUp.exec(told)) || []
      const givesUp = given !== '' && (self.test(told) || inFirstPerson.test(given))
      return isHeld || givesUp || (!isAsked && alone.test(told))
    }),
  )

const moneyIn = (text: string) => amountsIn(text, true).filter(({ of }) => of === 'money')

/** Whether somebody has said that they want to be bound: "Take the offer", "Pay him 200". */
export const wantsBinding = (text: string): boolean => affirmed(text).search(eachBinding) >= 0
