/*
 * Holds the parts of a PowerPoint file that are the same for each deck, or depend on nothing but
 * the number of slides. The master refers to the layout and the presentation to the master, the
 * notes master and the slides, all by relationship ids. Those ids are given out elsewhere, in the
 * lists beside each part, so both sides have to change together.
 */
import { type Xml, xml } from '#documents/office/xml'

const schemas = 'http://schemas.openxmlformats.org'

/** The names that every part of a deck speaks in. */
export const spaces: Xml = xml`xmlns:a="${schemas}/drawingml/2006/main" xmlns:r="${schemas}/officeDocument/2006/relationships" xmlns:p="${schemas}/presentationml/2006/main"`

/** As wide as the screens that they are shown on. */
export const slideWidth = 12_192_000
export const slideHeight = 6_858_000

/**
 * Slide ids start at 256, the lowest that the format allows. Relationship 1 is the master, so
 * slides begin at 2: five slides get the ids 256 to 260 with rId2 to rId6, and the notes master
 * follows as rId7.
 */
export function presentation(count: number): Xml {
  const slides = Array.from({ length: count }, (_, place) => xml`<p:sldId id="${256 + place}" r:id="rId${place + 2}"/>`)
  return xml`
    <p:presentation ${spaces}>
      <p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>
      <p:notesMasterIdLst><p:notesMasterId r:id="rId${count + 2}"/></p:notesMasterIdLst>
      <p:sldIdLst>${slides}</p:sldIdLst>
      <p:sldSz cx="${slideWidth}" cy="${slideHeight}"/>
      <p:notesSz cx="6858000" cy="9144000"/>
    </p:presentation>`
}

/** All that a slide shows. */
export function shapeTree(shapes: readonly (Xml | null)[] = []): Xml {
  // The group itself takes id 1, so the shapes put into it have to start at 2.
  return xml`
    <p:spTree>
      <p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>
      <p:grpSpPr>
        <a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm>
      </p:grpSpPr>
      ${shapes}
    </p:spTree>`
}

const colours = xml`<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>`

const background = xml`
  <p:bg><p:bgPr><a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>`

/**
 * The size is in hundredths of a point: 3200 is 32 points.
 */
const firstLevel = (size: number) => xml`
  <a:lvl1pPr algn="l"><a:defRPr sz="${size}"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill><a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/><a:cs typeface="+mn-cs"/></a:defRPr></a:lvl1pPr>`

/**
 * The layout's id is one above the master's, since the two share one range of numbers that starts
 * at 2147483648 and must not repeat.
 */
export const master: Xml = xml`
  <p:sldMaster ${spaces}>
    <p:cSld>${background}${shapeTree()}</p:cSld>
    ${colours}
    <p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst>
    <p:txStyles>
      <p:titleStyle>${firstLevel(3200)}</p:titleStyle>
      <p:bodyStyle>${firstLevel(1800)}</p:bodyStyle>
      <p:otherStyle>${firstLevel(1800)}</p:otherStyle>
    </p:txStyles>
  </p:sldMaster>`

/**
 * It has no placeholders, so a slide has no position to inherit and each shape on it must bring
 * its own.
 */
export const layout: Xml = xml`
  <p:sldLayout ${spaces} type="blank">
    <p:cSld name="Blank">${shapeTree()}</p:cSld>
    <p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>
  </p:sldLayout>`

/** Keynote refuses notes without one. */
export const notesMaster: Xml = xml`
  <p:notesMaster ${spaces}><p:cSld>${background}${shapeTree()}</p:cSld>${colours}</p:notesMaster>`

export const presentationProperties: Xml = xml`<p:presentationPr ${spaces}/>`

export const tableStyles: Xml = xml`<a:tblStyleLst xmlns:a="${schemas}/drawingml/2006/main" def="{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}"/>`
