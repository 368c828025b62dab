// The clipboard of an event, and short texts in the HTML that word processors put there.

export function clipboard(text = '', html = '') {
  // Both types are there even when a test gives neither, each with an empty string.
  const contents = new Map([
    ['text/plain', text],
    ['text/html', html],
  ])
  // An unknown type gives an empty string and not undefined, as the browser's own `getData` does.
  const getData = (type: string) => contents.get(type) ?? ''
  // `set` is bound to the map because it would throw when called as a method of this object. What
  // a copy writes lands in the same map, so a test can read it back with `getData`. `clearData`
  // takes no notice of a type and empties everything.
  return { files: [], getData, setData: contents.set.bind(contents), clearData: () => contents.clear() }
}

/**
 * Word writes a list item as an ordinary paragraph. Only `mso-list` tells its list and level, and
 * the marker is literal text that a reader has to drop. List "l0" at level 2 gives "l0 level2
 * lfo1" and a left margin of 1in.
 */
function wordItem(list: string, level: number, marker: string, text: string): string {
  return `<p class=MsoListParagraph style='margin-left:${level / 2}in;text-indent:-.25in;mso-list:
${list} level${level} lfo1'><![if !supportLists]><span style='font-family:Symbol'><span
style='mso-list:Ignore'>${marker}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;
</span></span></span><![endif]>${text}<o:p></o:p></p>`
}

/** The same link stands in the text and before the note's words. */
function wordMark(address: string): string {
  // Both links carry the same footnote id, so only the address tells them apart: `#_ftn1` leads to
  // the note and `#_ftnref1` leads back.
  return `<a style='mso-footnote-id:ftn1' href="${address}"><span class=MsoFootnoteReference><span
style='mso-special-character:footnote'><![if !supportFootnotes]><span style='font-size:12.0pt'>[1]</span><![endif]></span></span></a>`
}

/**
 * Beside its visible text this holds a deleted and an inserted word, hidden text, a comment with
 * its anchor, and a footnote. The bullets of "l0" go down a level and come back. The numbers of
 * "l1" begin at 3, which only the marker tells.
 */
export const WORD = `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head>
<meta name=ProgId content=Word.Document>
<style><!-- p.MsoNormal {margin:0in; line-height:107%; font-size:11.0pt; font-family:"Calibri",sans-serif;} --></style>
</head><body lang=EN-US><!--StartFragment-->
<p class=MsoNormal style='line-height:200%'><span style='font-size:12.0pt;font-family:"Arial",sans-serif'>It <span
class=msoDel><del cite="mailto:Ann" datetime="2024-03-01T10:00">seemed</del></span><span class=msoIns><ins
cite="mailto:Ann" datetime="2024-03-01T10:00">was</ins></span> <a style='mso-comment-reference:A_1'><i>10<sup>3</sup></i></a><span
class=MsoCommentReference><![if !supportAnnotations]><a class=msocomanchor id="_anchor_1" href="#_msocom_1">[A1]</a><![endif]></span>
<span style='display:none;mso-hide:all'>secret </span>miles.<o:p></o:p></span></p>
<p class=MsoNormal><span style='display:none;mso-hide:all'>A hidden paragraph.<o:p></o:p></span></p>
${wordItem('l0', 1, '·', 'Salt')}
${wordItem('l0', 2, 'o', 'Fine')}
${wordItem('l0', 1, '·', 'Oil')}
${wordItem('l1', 1, '3.', 'Stir')}
${wordItem('l1', 1, '4.', 'Wait')}
<p class=MsoNormal><![if !vml]><img width=96 height=96 src="file:///C:/Temp/clip_image001.png"><![endif]>The end${wordMark('#_ftn1')}.</p>
<div style='mso-element:footnote-list'><![if !supportFootnotes]><br clear=all>
<hr align=left size=1 width="33%"><![endif]><div style='mso-element:footnote' id=ftn1>
<p class=MsoFootnoteText>${wordMark('#_ftnref1')} Or so it seemed.<o:p></o:p></p></div></div>
<div style='mso-element:comment-list'><hr class=msocomoff><div style='mso-element:comment'>
<div id="_com_1" class=msocomtxt><p class=MsoCommentText>Is that right?</p></div></div></div>
<!--EndFragment--></body></html>`

/**
 * The note's text is a plain block after the page, tied to its mark by a crossed pair of names and
 * addresses. A comment stands in the middle of a sentence, line breaks inside a paragraph count as
 * spaces, and the list item is left unclosed, as HTML allows.
 */
export const LIBRE_OFFICE = `<!DOCTYPE html><html><head>
<meta name="generator" content="LibreOffice 7.4.7.2 (Linux)"/>
<style type="text/css">p { line-height: 115%; margin-bottom: 0.1in; background: transparent }</style>
</head><body lang="en-US" dir="ltr"><p style="line-height: 100%; margin-bottom: 0in">
<font face="Liberation Serif, serif"><font size="4" style="font-size: 14pt">The 1<sup>st</sup> had<!-- Is that right? -->
<b>H<sub>2</sub>O</b> <span style="display: none">secret</span>
and 10<sup>-3</sup> more.</font></font></p>
<ul><li><p style="line-height: 100%">Salt</p></ul>
<p><img src="data:image/png;base64,AAAA" name="Image1" width="96" height="96"/>The end<a class="sdfootnoteanc" name="sdfootnote1anc" href="#sdfootnote1sym"><sup>1</sup></a>.</p>
<div id="sdfootnote1"><p class="sdfootnote"><a class="sdfootnotesym" name="sdfootnote1sym" href="#sdfootnote1anc">1</a>Or
	so it seemed.</p></div>
</body></html>`

/**
 * Each span states its whole look, defaults included, so bold shows only as a weight of 700 and
 * never as a tag.
 */
function docsText(text: string, weight = 400): string {
  return `<span style="font-size:11pt;font-family:Arial,sans-serif;color:#000000;background-color:transparent;font-weight:${weight};font-style:normal;text-decoration:none;vertical-align:baseline;white-space:pre-wrap;">${text}</span>`
}

/**
 * Only the opening tag, so whoever uses it has to close the paragraph.
 */
const DOCS_PARAGRAPH = '<p dir="ltr" style="line-height:1.38;margin-top:0pt;margin-bottom:0pt;">'

/**
 * The bold element around the whole copy has a normal weight, so a reader that goes by the tag
 * alone would make everything bold. The raised 3 is likewise known only by its style. The first
 * paragraph opens in one entry and closes in the next, and the join adds no space between them.
 */
export const GOOGLE_DOCS = [
  '<meta charset="utf-8"><b style="font-weight:normal;" id="docs-internal-guid-1a2b">',
  `${DOCS_PARAGRAPH}${docsText('It was ')}${docsText('10', 700)}`,
  `${docsText('<span style="font-size:0.6em;vertical-align:super;">3</span>')}${docsText(' miles.')}</p>`,
  `<ol><li dir="ltr" style="list-style-type:decimal;font-size:11pt;" aria-level="1">${DOCS_PARAGRAPH}${docsText('Stir')}</p></li></ol>`,
  `${DOCS_PARAGRAPH}${docsText('<img src="https://pictures.example/a" width="96" height="96">')}${docsText('The end.')}</p></b>`,
].join('')
