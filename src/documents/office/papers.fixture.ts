/*
 * Keeps ten model replies as plain data, so that code turning Markdown into office documents can
 * be run on input that is the same each time. An entry pairs the raw reply with the kind of
 * document it is meant to become: eight are for Word, one is a sheet and one a deck. Nothing is
 * parsed or tidied here, so whoever reads the list gets the fences, the chatter and the gaps as
 * they stand. The replies differ in language, script, number notation and table shape, and a
 * change to one of them changes what its readers are run on.
 */
import type { OfficeKind } from '#documents/office/of-answer'

/**
 * Ties a reply to what is expected of it. The kind has to be given by hand because the text does
 * not settle it: the invoice and the budget both consist of headings and tables with amounts, yet
 * one is to be a Word document and the other a workbook. The reply is written as a template
 * literal, so a backtick inside it needs a backslash, as in the fence around the CV, and a dollar
 * sign followed by a curly bracket would be taken for code.
 */
export interface AnsweredPaper {
  /**
   * Tells the entries apart. The type accepts any string, repeated ones too, so it is up to
   * whoever adds a paper to choose a name that the others don't have; the present ten all differ.
   */
  name: string
  /**
   * In the sheet, formulas name cells by position, with the head of a table as row 1. Rent is
   * therefore row 2 and the total row 7, so a row put in between means rewriting the formulas
   * below it. The second table also reads the first by its heading: 'Monthly budget'!C7 is the sum
   * of the actual costs, 2,120.75, which leaves 2,900 - 2,120.75 = 779.25 a month. Renaming that
   * heading would break the link. The planned total sums B2:B7, its own cell included, while its
   * neighbours stop at row 6.
   */
  kind: OfficeKind
  /** What a middling model answers: it talks, fences, miscounts and makes things up as such models do. */
  reply: string
}

/**
 * Where results are written out, they agree, and an edit has to keep them so. The invoice has
 * 340.00 + 255.00 + 12.40 = 607.40, with 20 % of it 728.88; the deck has 41,000 + 12,500 + 9,800 -
 * 18,990 = 44,310, its minus being a dash before the euro sign; the regions of the Chinese report
 * add up to 1,280. Small details matter as well: the rule right below the invoice's thanks has no
 * blank line before it, which Markdown reads as the underline of a heading, and the Arabic letter
 * has dates without a single letter to show their direction.
 */
export const papers: AnsweredPaper[] = [
  {
    name: 'cv',
    kind: 'word',
    reply: `Certainly! Here's a professional CV based on the details you gave me:

\`\`\`markdown
# Maria Lindqvist
**Marine engineer**
Hamngatan 12, 411 14 Göteborg
+46 70 555 01 27 | [maria@lindqvist.example](mailto:maria@lindqvist.example) | [lindqvist.example](https://lindqvist.example)

---

## Profile
Marine engineer with nine years in ship propulsion, four of them leading a team of six. Cut the fuel use of two ferries by 11 % by retuning their hybrid drives.

## Experience

### Senior propulsion engineer, Nordic Ferries AB
*Göteborg, March 2021 – today*
- Leads the refit of five ferries to battery-assisted drives (budget: SEK 48 million)
- Reduced unplanned stops from 14 to 3 a year
- Trains new engineers:
  - safety on board
  - high-voltage work

### Propulsion engineer, Öckerö Varv
*Öckerö, June 2016 – February 2021*
- Planned and checked overhauls of 30 engines
- Introduced vibration monitoring, which found two cracked shafts in time

## Education
| Years | Degree | School |
|---|---|---|
| 2014 – 2016 | MSc Naval Architecture | Chalmers University of Technology |
| 2011 – 2014 | BSc Mechanical Engineering | Chalmers University of Technology |

## Skills
- **Engineering:** diesel and hybrid drives, vibration analysis, CAD
- **Languages:** Swedish (native), English (fluent), German (good)
\`\`\`

Let me know if you'd like me to adjust the tone or add a section on your publications!`,
  },
  {
    name: 'invoice',
    kind: 'word',
    reply: `# Invoice 2026-041

**Grey Heron Carpentry**
8 Mill Road
Whitby YO21 3AB

**Bill to:**
Ms Ada Okafor
Harbour House
2 Pier Street
Whitby YO22 4AN

| | |
|---|---|
| Invoice date | 12 December 2026 |
| Due date | 11 January 2027 |
| Your order | Kitchen shelves, 3 November 2026 |

| Description | Quantity | Unit price | Amount |
|---|---|---|---|
| Oak shelf, 120 cm, oiled, with concealed brackets | 4 | £85.00 | £340.00 |
| Delivery and fitting | 6 h | £42.50 | £255.00 |
| Screws and plugs | 1 | £12.40 | £12.40 |
| Subtotal | | | £607.40 |
| VAT (20 %) | | | £121.48 |
| **Total due** | | | **£728.88** |

Please pay within 30 days to [Account Number], sort code 00-00-00, and give the invoice number.

Thank you for your custom!
---
Would you like me to change the payment terms?`,
  },
  {
    name: 'budget',
    kind: 'sheet',
    reply: `# Household budget

## Monthly budget

| Item | Planned | Actual | Difference |
|---|---|---|---|
| Rent | €1,150.00 | €1,150.00 | =B2-C2 |
| Food | €480.00 | €512.35 | =B3-C3 |
| Electricity and heating | €140.00 | €128.90 | =B4-C4 |
| Transport | €95.00 | €88.00 | =B5-C5 |
| Leisure | €200.00 | €241.50 | =B6-C6 |
| **Total** | **=SUM(B2:B7)** | =SUM(C2:C6) | =SUM(D2:D6) |

Chart: bar

## Savings

| What | Value |
|---|---|
| Net income | €2,900 |
| Left each month | =B2-'Monthly budget'!C7 |
| Share saved | =B3/B2 |
| Interest | 2.5% |
| After a year | =ROUND(B3*12*(1+B5), 2) |`,
  },
  {
    name: 'minutes',
    kind: 'word',
    reply: `# Protokoll: Vorstandssitzung des Ruderclubs Havel

**Datum:** 3. Dezember 2026, 19:00 – 20:40 Uhr
**Ort:** Bootshaus, Uferweg 4
**Anwesend:** Jana Weiß (Vorsitz), Tom Krüger, Aylin Demir, Peter Voss
**Entschuldigt:** Lena Roth

## 1. Begrüßung und Tagesordnung
Jana Weiß eröffnet die Sitzung und stellt die Beschlussfähigkeit fest. Die Tagesordnung wird einstimmig angenommen.

## 2. Neuer Steg
Der alte Steg ist an drei Stellen morsch. Es liegen zwei Angebote vor:
1. Firma Holzbau Meier: 14.800 €, Fertigstellung im April
2. Firma Wassertechnik Nord: 17.250 €, Fertigstellung im März
   - mit zehn Jahren Garantie

> **Beschluss:** Der Auftrag geht an Holzbau Meier (3 Ja, 1 Enthaltung).

## 3. Aufgaben

| Wer | Was | Bis |
|---|---|---|
| Tom Krüger | Auftrag an Holzbau Meier erteilen | 10.12.2026 |
| Aylin Demir | Förderantrag beim Landessportbund stellen | 15.01.2027 |
| Peter Voss | Mitglieder über die Sperrung des Stegs informieren | 08.12.2026 |

Nächste Sitzung: 14. Januar 2027, 19:00 Uhr.

Protokoll: Peter Voss`,
  },
  {
    name: 'deck',
    kind: 'slides',
    reply: `# Slide 1: Solar panels for our school
Proposal to the parents' council, January 2027

## Slide 2: Why now
- The roof is being renewed in summer anyway
- Electricity has become **38 % dearer** since 2022
- The state pays 30 % of the costs until June

> Speaker notes: Begin with the roof. Everybody has seen the buckets in the hall.

## Slide 3: What we would build
![The roof of the school with panels](picture1)
- 96 panels on the south side
- 40 kW at noon in summer
- A screen in the hall shows what they yield

## Slide 4: What it yields
| Month | Yield in kWh |
|---|---|
| March | 3100 |
| May | 5200 |
| July | 5600 |
| September | 3700 |
| November | 1200 |

## Slide 5: Costs and funding
| Item | Amount | Paid by |
|---|---|---|
| Panels and inverter | €41,000 | School board |
| Installation | €12,500 | School board |
| Storage | €9,800 | Parents' association |
| State grant | –€18,990 | State |
| **Total** | **€44,310** | |

## Slide 6: Where the power goes
| Use | Share |
|---|---|
| Classrooms | 55 |
| Kitchen | 25 |
| Sold | 20 |

Chart: pie

## Slide 7: What pupils learn
- Physics: power, energy, efficiency
  - measuring with real data
  - comparing months
- Geography: weather and yield
- Maths: when has it paid for itself?

*Image suggestion: pupils in front of a screen*

## Slide 8: The panels from above
![Panels from above](picture2)

## Slide 9: Next steps
1. Council votes on 14 January
2. Application for the grant by 31 January
3. Offers from three firms in March
4. Installation during the summer holidays

## Slide 10: Thank you
Questions?`,
  },
  {
    name: 'form',
    kind: 'word',
    reply: `# Registration: Summer camp 2027

Please return this form by 30 April.

## Child

First name: ________________ Last name: ________________
Date of birth: ______________
School and class: ____________________________________

## What we need to know

- [ ] Can swim
- [ ] Has been vaccinated against tetanus
- [ ] Needs medicine (which, and when?): ____________________

Diet: [ ] everything [ ] vegetarian [ ] vegan [ ] no pork

## Parents

| | Mother | Father |
|---|---|---|
| Name | | |
| Telephone | | |
| E-mail | | |

Place, date: ______________ Signature: ______________`,
  },
  {
    name: 'letter',
    kind: 'word',
    reply: `# طلب إجازة دراسية

شركة النخيل للتجارة
قسم الموارد البشرية
القاهرة، 12 ديسمبر 2026

السيدة الفاضلة نادية منصور،

تحية طيبة وبعد،

أرجو التكرم بالموافقة على منحي إجازة دراسية من **1 مارس 2027** إلى **30 يونيو 2027** لإكمال رسالة الماجستير في جامعة القاهرة. وقد اتفقت مع زميلي (Omar Said) على أن يتولى مهامي خلال هذه المدة.

مرفق بهذا الطلب:

1. خطاب القبول من الجامعة
2. جدول المحاضرات
3. خطة تسليم المهام

| المهمة | المسؤول | التاريخ |
|---|---|---|
| تقارير المبيعات | عمر سعيد | 15/02/2027 |
| متابعة العملاء | ليلى حسن | 20/02/2027 |

وتفضلوا بقبول فائق الاحترام والتقدير،

سارة عبد الرحمن`,
  },
  {
    name: 'report',
    kind: 'word',
    reply: `以下是您要的报告：

# 2026年第三季度销售报告

## 一、概述

本季度公司总销售额为**1,280万元**，同比增长12.5%。华东地区继续领先，西南地区增长最快。线上渠道的占比首次超过一半。

## 二、各地区销售情况

| 地区 | 销售额（万元） | 同比增长 | 主要产品 |
|---|---|---|---|
| 华东 | 520 | 8.2% | 智能门锁 |
| 华南 | 365 | 10.1% | 摄像头 |
| 西南 | 245 | 31.7% | 智能门锁、传感器 |
| 华北 | 150 | 2.4% | 传感器 |
| 合计 | 1,280 | 12.5% | |

## 三、存在的问题

1. 华北地区的两家经销商库存过高
2. 新款摄像头（型号 CX-200）的退货率为4.8%
3. 物流成本比上季度上升了6%

## 四、下季度计划

- 在成都设立售后服务中心
- 与三家物流公司重新谈判
- 11月推出新款传感器

> 注意：以上数据未经审计。

如果您需要修改或补充内容，请告诉我。`,
  },
  {
    name: 'timetable',
    kind: 'word',
    reply: `# Timetable, class 7b

| Time | Monday | Tuesday | Wednesday | Thursday | Friday |
|---|---|---|---|---|---|
| 8:00 – 8:45 | Maths | English | Biology | Maths | Physics |
| 8:50 – 9:35 | Maths | History | Biology | French | English |
| 9:55 – 10:40 | French | Physics | English | Geography | Maths |
| 10:45 – 11:30 | Art | Maths | French | Sports | History |
| 11:45 – 12:30 | Art | Geography | Music | Sports | French |
| 12:35 – 13:20 | | Choir<br>(optional) | | Class council | |`,
  },
  {
    name: 'contract',
    kind: 'word',
    reply: `# Rental agreement for a garden plot

between **Ruth Adler**, 3 Orchard Lane, Bath ("the owner")
and **[Name of Tenant]**, [Address of Tenant] ("the tenant")

## 1. Plot
The owner lets plot 14 at Orchard Lane, 210 m² with a shed, to the tenant.

> Comment: Is the water pump included? The old contract left that open.

## 2. Term
2.1 The tenancy begins on 1 March 2027 and runs for an indefinite time.
2.2 Either side may end it in writing with three months' notice to the end of October.

> **Comment:** Three months is short for perennial crops. Consider six.

## 3. Rent
The rent is £240 a year, payable on 1 March in advance.

## 4. Use
The tenant may grow fruit, vegetables and flowers. Not allowed are:
- a permanent home on the plot
- burning of waste
- animals other than bees

## 5. Signatures

Bath, date: ______________

| Owner | Tenant |
|---|---|
| ______________ | ______________ |
| Ruth Adler | [Name of Tenant] |`,
  },
]
