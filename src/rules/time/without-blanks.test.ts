/*
 * Checks how times in Japanese, Korean and Chinese are read, with tables of phrases against
 * expected values. The first table sends each phrase through wholeTime, then its Korean form
 * through withTimesOfEast and timesIn inside a sentence. The second looks at the rewritten text
 * itself, and the third asks that a phrase and its English twin yield equal said values.
 */
import { expect, test } from 'vitest'
import { timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { hourOf, type Said } from '#rules/time/said-time'
import { withTimesOfEast } from '#rules/time/without-blanks'

/** "15:30", with the day where it is another than today, or "in 30 minutes". */
function told(said?: Said): string {
  const hour = said && hourOf(said)
  // A span has no hour, so it shows as "in 30"; a text that wasn't read gives '', which fails the
  // comparison instead of throwing.
  if (!hour) return said?.fromNow ? `in ${said.fromNow}` : ''
  // Hours from 24 up run into the next day: h 25 without plusDays gives 1 day and 25 % 24 = 1, so
  // "+1 1:00".
  const days = (said.plusDays ?? 0) + Math.floor(hour.h / 24)
  return `${days ? `+${days} ` : ''}${hour.h % 24}:${String(hour.mi).padStart(2, '0')}`
}

test.each([
  ['9:00', '午前9時', '오전 9시', '上午9点'],
  ['5:00', '早朝5時', '새벽 5시', '凌晨5点'],
  ['7:30', '朝7時半', '아침 7시 반', '早上7点半'],
  ['15:00', '午後3時', '오후 3시', '下午3点'],
  ['15:00', '午後三時', '오후 세 시', '下午三点'],
  ['15:30', '午後3時半', '오후 3시 30분', '下午3点半'],
  ['12:00', '午後0時', '오후 12시', '下午12点'],
  ['12:00', '昼の12時', '낮 12시', '中午12点'],
  ['12:00', '正午', '정오', '中午'],
  ['0:00', '午前12時', '오전 12시', '上午12点'],
  ['0:00', '午前0時', '새벽 12시', '凌晨12点'],
  ['+1 0:00', '夜12時', '밤 12시', '晚上12点'],
  ['+1 0:00', '真夜中', '자정', '午夜'],
  ['+1 1:00', '深夜1時', '밤 1시', '半夜1点'],
  ['21:00', '夜9時', '밤 9시', '晚上9点'],
  ['20:15', '20時15分', '20시 15분', '20点15分'],
  ['15:30', '15:30', '15:30', '15:30'],
  ['+1 8:00', '明日の朝8時', '내일 아침 8시에', '明天早上8点'],
  ['+2 10:00', '明後日の午前10時', '내일모레 오전 10시', '后天上午10点'],
  ['in 30', '30分後', '30분 뒤에', '30分钟后'],
  ['in 30', '半時間後', '반 시간 후', '半小时后'],
  ['in 60', '一時間後', '한 시간 뒤', '一个小时后'],
])('%s is “%s”, “%s” and “%s”, alone and within a text', (value, ...texts) => {
  expect(texts.map((text) => told(wholeTime(text)?.said))).toEqual(texts.map(() => value))
  // Spans and 자정 are put into English by withoutBlanksInEnglish alone, so withTimesOfEast would
  // leave them as they are.
  if (value.startsWith('in') || /真夜中/.test(texts[0]!)) return
  const [, korean] = texts
  const [time] = timesIn(withTimesOfEast(`회의는 ${korean} 시작합니다`))
  expect(told(time?.said)).toBe(value)
})

// Rows that come back unchanged guard against false hits: 3시간 is a length, not three o'clock.
// Replacements bring blanks on both sides, hence the squeezing before the comparison.
test.each([
  ['토요일 오후 3시에 만나요', 'Saturday 15:00 만나요'],
  ['11월 5일 14시 30분에 출발합니다', '5 november 14:30 출발합니다'],
  ['木曜日の午後3時半です', 'Thursday 15:30 です'],
  ['3時間かかります', '3時間かかります'],
  ['BMW 3시리즈 시승', 'BMW 3시리즈 시승'],
  ['明日香さんに電話', '明日香さんに電話'],
  ['一時的に十分なこと', '一時的に十分なこと'],
  ['한시라도 빨리 두 시간 동안', '한시라도 빨리 두 시간 동안'],
  ['会議は星期四', '会議は星期四'],
  ['星期四上午9点', '星期四上午9点'],
  ['来月5日', 'the 5th of next month'],
  ['再来月5日', 'the 5th of the month after next'],
  ['再来週の金曜日', 'Friday the week after next'],
  ['다다음 주 금요일', 'Friday the week after next'],
  ['다음 달 15일에 병원', 'the 15th of next month 병원'],
])('“%s” is at “%s”', (text, inEnglish) => expect(withTimesOfEast(text).replace(/\s+/g, ' ').trim()).toBe(inEnglish))

// The "!" makes a row throw when its English isn't read, so two unread texts can't pass as equal.
test.each([
  ['2시간마다', 'every 2 hours'],
  ['2時間ごと', 'every 2 hours'],
  ['3일마다 9시', 'every 3 days 9:00'],
  ['2주마다 월요일 9시', 'every 2 weeks Monday 9:00'],
  ['다음 주부터 매일 11:00', 'every day 11:00 from next week'],
  ['月曜日から毎日8時', 'every day 8:00 from Monday'],
  ['어제 15:00', 'yesterday 15:00'],
  ['매월 마지막 날 오전 9:00', 'on the last day of every month 09:00'],
  ['매월 첫째 월요일 오전 9:00', 'every first Monday of the month 09:00'],
  ['매월 마지막 금요일 오후 6:00', 'every last Friday of the month 18:00'],
  ['매년 5월 5일', 'every year on 5 may'],
  ['2027년 1월 5일 9시', '5 january 2027 9:00'],
  ['매주 월수금 7시', 'every Monday, Wednesday and Friday 7:00'],
  ['화, 목 19:00', 'Tuesday and Thursday 19:00'],
  ['일주일 뒤 9시', 'in 7 days 9:00'],
  ['다음 주', 'next week'],
])('“%s” is “%s”', (text, english) => expect(wholeTime(text)?.said).toEqual(wholeTime(english)!.said))
