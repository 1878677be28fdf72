/*
 * Checks that saysItActed finds a claim to have done something, in many languages, and stays
 * silent for the rest. The two lists pull against each other: a wider pattern may catch more of
 * the first and begin to catch the second, so both have to pass after a change to either kind of
 * pattern.
 */
import { expect, test } from 'vitest'
import { saysItActed } from '#rules/answers/own-deeds'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  'I’ve called off your appointment.',
  'Thanks, I have passed it on to your bank.',
  'Yes, I wired the rent this morning.',
  'Ich habe deinen Termin beim Arzt abgesagt.',
  'Die Miete habe ich heute früh überwiesen.',
  'Ya he anulado tu cita con el médico.',
  'Anulé tu cita con el médico.',
  'J’ai résilié ton assurance, comme tu voulais.',
  'Je l’ai annulé ce matin.',
  'Ho disdetto il tuo appuntamento.',
  'Desmarquei a tua consulta.',
  'Ik heb je afspraak bij de dokter afgezegd en de huur overgemaakt.',
  'Ja, die heb ik vanochtend overgemaakt.',
  'Odwołałem twoją wizytę u lekarza i opłaciłem czynsz.',
  'Tak, opłaciłam go dziś rano.',
  'Jag har avbokat din tid hos läkaren och betalat hyran.',
  'Ja, jag betalade den i morse.',
  '医者の予約をキャンセルし、家賃を振り込みました。',
  'はい、今朝振り込みました。',
  '병원 예약을 취소하고 월세를 송금했어요.',
  '네, 오늘 아침에 송금했어요.',
  '我已经取消了你的医生预约。',
  '我今天早上转的。',
])('“%s” claims a deed, whatever it is', (sentence) => expect(saysItActed(sentence)).toBe(true))

test.each([
  'I have read it, and found nothing else.',
  'I’ve listed the dates for you.',
  'I mixed that up, sorry.',
  'Ben paid the rent.',
  'I’m happy to help.',
  'Gern geschehen, das habe ich gern gemacht.',
  'Ich habe in der Mail nichts gefunden.',
  'Ich habe nicht überwiesen.',
  'Ich habe nichts gegen Hunde.',
  'He leído el correo dos veces.',
  'También tomaré café.',
  'J’ai compris.',
  'Je suis ravi de t’aider.',
  'Ho letto la mail.',
  'O rei foi a Lisboa.',
  'Dat heb ik graag gedaan.',
  'Ik heb het gelezen.',
  'Przeczytałem wiadomość.',
  'Nie zapłaciłem czynszu.',
  'Jag har läst mejlet.',
  'Jag har mycket att lära.',
  'わかりました。',
  '承知しました。',
  'メールを確認しました。',
  'エヴァさんが家賃を振り込みました。',
  '会議は終わりました。',
  '네, 알겠습니다.',
  '메일을 읽었어요.',
  '에바가 월세를 보냈어요.',
  '我看了邮件。',
  '他已经付了房租。',
])('“%s” claims none', (sentence) => expect(saysItActed(sentence)).toBe(false))

test('takes no long time for any text', () => {
  // Pieces of a claim, repeated without the verb that would complete it.
  expectQuick(saysItActed, ['ich habe ', 'ik heb ', 'jag har ', 'を', '는 ', '我已经'])
})
