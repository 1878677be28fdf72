/*
 * Checks both directions of the encoding table against fixed bytes: `oldEncodingOf` has to pick
 * the right encoding from the bytes alone, and `encodedIn` has to give the same bytes back from
 * the text. The samples are short, so each one also shows how few letters are enough for the
 * scores to tell related encodings apart.
 */
import { expect, test } from 'vitest'
import { encodedIn, oldEncodingOf } from '#files/readers/old-encodings'

test.each([
  [
    'windows-1251',
    'Встреча состоится во вторник, принесите договор.',
    'wvHy8OX34CDx7vHy7ujy8f8g4u4g4vLu8O3o6iwg7/Do7eXx6PLlIOTu4+7i7vAu',
  ],
  [
    'koi8-r',
    'Встреча состоится во вторник, принесите договор.',
    '99PU0sXewSDTz9PUz8nU09Eg188g19TP0s7Jyywg0NLJzsXTydTFIMTPx8/Xz9Iu',
  ],
  ['ibm866', 'Имя;Город\nИван;Москва', 'iKzvO4Ou4K6kCoiioK07jK7hqqKg'],
  ['shift_jis', '会議は火曜日の十時に始まります。', 'ie+LY4LNic6XapP6gsyPXI6egsmOboLcguiC3IK3gUI='],
  ['euc-jp', '会議は火曜日の十時に始まります。', 'svG1xKTPstDNy8b8pM69vbv+pMu7z6TepOqk3qS5oaM='],
  ['gb18030', '会议在星期二上午十点开始，请带上合同。', 'u+HS6dTa0MfG2rb+yc/O58quteO/qsq8o6zH67T4yc+6z82soaM='],
  ['big5', '會議在星期二上午十點開始，請帶上合同。', 't3zEs6ZirFC0waRHpFekyKRRwkm2falsoUG90LFhpFemWKZQoUM='],
  ['euc-kr', '회의는 화요일 열 시에 시작합니다.', 'yLjAx7TCIMitv+TAzyC/rSC9w7+hIL3DwNvH1bTPtNku'],
  ['windows-1252', 'Größe;Fläche\nKäse;12 €', 'R3L232U7RmzkY2hlCkvkc2U7MTIggA=='],
  ['windows-1250', 'Proszę przynieść umowę i zaświadczenie.', 'UHJvc3rqIHByenluaWWc5iB1bW936iBpIHphnHdpYWRjemVuaWUu'],
  [
    'windows-1254',
    'Toplantı salı günü başlıyor, sözleşmeyi getirin.',
    'VG9wbGFudP0gc2Fs/SBn/G78IGJh/mz9eW9yLCBz9npsZf5tZXlpIGdldGlyaW4u',
  ],
  ['windows-1253', 'Η συνάντηση είναι την Τρίτη.', 'xyDz9e3c7fTn8+cg5d/t4ekg9OftINTx3/TnLg=='],
  ['windows-1255', 'Name;City\nהפגישה;Ulm', 'TmFtZTtDaXR5CuT04un55DtVbG0='],
  ['windows-1256', 'يبدأ الاجتماع يوم الثلاثاء.', '7cjPwyDH4cfMyuPH2iDt5uMgx+HL4cfLx8Eu'],
])('a text in %s makes sense, and is written so again: %s', (encoding, text, bytes) => {
  const given = Uint8Array.from(atob(bytes), (sign) => sign.charCodeAt(0))
  // The guess is compared together with the decoded text, so a failure shows both the wrong name
  // and what it made of the letters.
  const found = oldEncodingOf(given)
  expect([found, new TextDecoder(found).decode(given)]).toEqual([encoding, text])
  // On a letter that the encoding lacks, `encodedIn` returns that letter instead of bytes, which
  // fails here too.
  expect(encodedIn(encoding, text)).toEqual(given)
})
