import sharp from 'sharp';
import { expect, test } from 'vitest';
import { docxOf, makeDocx } from './driver/documents';
import { sharedApp } from './driver/sharedApp';

test('comments and footnotes of a Word file can be read, and tracked changes are mentioned', async () => {
  const app = await sharedApp();
  const { person } = app;
  const text = (words: string) => `<w:r><w:t>${words}</w:t></w:r>`;
  const comment = (id: number) => `<w:r><w:commentReference w:id="${id}"/></w:r>`;
  // Some programs raise the reference itself, and others leave this to its style.
  const note = (id: number, format = '') =>
    `<w:r><w:rPr>${format}</w:rPr><w:footnoteReference w:id="${id}"/></w:r>`;
  const cells = [
    `${text('Oak')}${comment(0)}${note(1, '<w:vertAlign w:val="superscript"/>')}`,
    `${text('410')}${comment(1)}`,
  ].map((content) => `<w:tc><w:p>${content}</w:p></w:tc>`);
  const body = `<w:tbl><w:tr>${cells.join('')}</w:tr></w:tbl>
<w:p><w:r><w:br w:type="page"/></w:r></w:p>
<w:p>${text('Ash')}${note(2)}<w:del w:id="9"><w:r><w:delText>Elm</w:delText></w:r></w:del></w:p>`;
  const comments = ['Which oak?', 'Too dear'].map(
    (words, id) => `<w:comment w:id="${id}" w:author="Ada"><w:p>${text(words)}</w:p></w:comment>`,
  );
  const footnotes = ['Oiled', 'Waxed'].map(
    (words, index) => `<w:footnote w:id="${index + 1}"><w:p>${text(words)}</w:p></w:footnote>`,
  );
  await app.openFolderWith({
    'review.docx': docxOf(body, { comments: comments.join(''), footnotes: footnotes.join('') }),
  });
  await person.click('review.docx');
  await person.sees('Tracked changes are shown as accepted.');
  // The mark of the other comment on this line doesn't cover it.
  await person.page.hover('[aria-label="Comment by Ada: Which oak?"]');
  await person.sees('Which oak?');
  const notes = await person.page.$$eval('.dolva-docx section', (pages) =>
    pages.map((page) => {
      const list = page.querySelector('ol');
      return [page.querySelector('p')?.textContent, list?.start, list?.textContent];
    }),
  );
  expect(notes).toEqual([
    ['Oak1', 1, 'Oiled'],
    ['Ash2', 2, 'Waxed'],
  ]);
  await person.click('Ash');
  await person.shortcut('Control', 'KeyA');
  await person.press('Add to chat');
  await person.sees('“Oak^1 410 ^1 Oiled Ash^2 ^2 Waxed”');
});

test('a Word file that contains style rules for the page changes nothing outside its own pane', async () => {
  const app = await sharedApp();
  const { person } = app;
  const rules = [
    'body, #root, .dolva-docx, section { opacity: 0.5 }',
    ':scope { opacity: 0.5 }',
    ':is(&amp;, :s\\63ope) { opacity: 0.5 }',
    '@media all { * { opacity: 0.5 } }',
    'p { &amp; { opacity: 0.5 } :root &amp;, body { opacity: 0.5 } }',
    '@font-face { font-family: Arial; src: local(monospace) }',
    '@property --total-scale-factor { syntax: "*"; inherits: false }',
    'p { --open: "',
  ];
  const colour = `123456; } ${rules.join(' ')}`.replaceAll('"', '&quot;');
  const style = `<w:style w:type="paragraph" w:default="1" w:styleId="Plain"><w:rPr><w:color w:val="${colour}"/></w:rPr></w:style>`;
  await app.openFolderWith({ 'letter.docx': makeDocx(['Dear neighbour'], style) });
  await person.click('letter.docx');
  await person.sees('Dear neighbour');
  const found = await person.page.evaluate(() => {
    const line = [...document.querySelectorAll('.dolva-docx p')].find((p) => p.textContent?.includes('Dear'));
    const around = [...document.querySelectorAll('*')].filter((element) => !element.closest('.docx-wrapper'));
    return {
      colour: line && getComputedStyle(line).color,
      faded: around
        .filter((element) => getComputedStyle(element).opacity === '0.5')
        .map((e) => e.outerHTML.slice(0, 99)),
      replaced: [...document.fonts].map(({ family }) => family).filter((family) => /^"?Arial/.test(family)),
    };
  });
  expect(found).toEqual({ colour: 'rgb(18, 52, 86)', faded: [], replaced: [] });
});

test('the texts, list numbers and pages of a Word file have the format that its styles and Word give them', async () => {
  const font = (name: string, size: number) =>
    `<w:rPr><w:rFonts w:ascii="${name}"/><w:sz w:val="${2 * size}"/></w:rPr>`;
  const styles = `<w:docDefaults><w:rPrDefault>${font('Courier New', 20)}</w:rPrDefault></w:docDefaults>
<w:style w:type="paragraph" w:default="1" w:styleId="Normal">${font('Arial', 9)}</w:style>
<w:style w:type="paragraph" w:styleId="Subtitle"><w:basedOn w:val="Title"/></w:style>
<w:style w:type="paragraph" w:styleId="Title"><w:basedOn w:val="Normal"/>${font('Georgia', 15)}</w:style>
<w:style w:type="paragraph" w:styleId="List"><w:pPr><w:spacing w:after="200"/><w:contextualSpacing/></w:pPr></w:style>`;
  const numbering =
    '<w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>';
  const item = (text: string, format = '') =>
    `<w:p><w:pPr><w:pStyle w:val="List"/><w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr></w:pPr><w:r>${format}<w:t>${text}</w:t></w:r></w:p>`;
  const body = [
    '<w:p><w:pPr><w:pageBreakBefore/></w:pPr><w:r><w:t>Tender</w:t></w:r></w:p>',
    item('Roof'),
    item('Doors', font('Times New Roman', 12)),
    '<w:p><w:pPr><w:pStyle w:val="Subtitle"/></w:pPr><w:r><w:t>Prices</w:t></w:r><w:r><w:rPr><w:u w:val="single"/></w:rPr><w:tab/></w:r></w:p>',
    '<w:p><w:pPr><w:sectPr/></w:pPr></w:p>',
  ];
  const app = await sharedApp();
  await app.openFolderWith({ 'tender.docx': docxOf(body.join(''), { styles, numbering }) });
  await app.person.click('tender.docx');
  await app.person.sees('Tender');
  const found = await app.person.page.evaluate(() => {
    const fontOf = (element: Element | null, part?: string) => {
      const { fontFamily, fontSize } = element
        ? getComputedStyle(element, part)
        : { fontFamily: '', fontSize: '' };
      return `${fontFamily} ${Number.parseFloat(fontSize) * 0.75}`;
    };
    const pages = [...document.querySelectorAll<HTMLElement>('.dolva-docx [data-page]')];
    const [title = null, roof = null, doors = null, prices = null] = pages[0]?.querySelectorAll('p') ?? [];
    return {
      fonts: [
        fontOf(title?.querySelector('span') ?? null),
        fontOf(roof, '::before'),
        fontOf(doors, '::before'),
        fontOf(prices),
      ],
      gap: (doors?.offsetTop ?? 0) - (roof?.offsetTop ?? 0) - (roof?.offsetHeight ?? 0),
      widths: pages.map(({ offsetWidth }) => offsetWidth),
      lines: [...document.querySelectorAll('.docx-tab')].map(
        (tab) => getComputedStyle(tab).borderBottomStyle,
      ),
    };
  });
  expect(found).toEqual({
    fonts: ['Arial 9', 'Arial 9', '"Times New Roman" 12', 'Georgia 15'],
    gap: 0,
    widths: [794, 794],
    // Forms have underlined tabs as lines to write on.
    lines: ['solid'],
  });
});

test('a Word file says which charts and pictures are missing', async () => {
  const main = 'http://schemas.openxmlformats.org/drawingml/2006';
  const office = 'http://schemas.openxmlformats.org/officeDocument/2006';
  const drawing = (kind: string, content: string) =>
    `</w:t></w:r><w:r><w:drawing xmlns:a="${main}/main" xmlns:r="${office}/relationships" xmlns:wp="${main}/wordprocessingDrawing"><wp:inline><a:graphic><a:graphicData uri="${main}/${kind}">${content}</a:graphicData></a:graphic></wp:inline></w:drawing></w:r><w:r><w:t>`;
  const picture = `<p:pic xmlns:p="${main}/picture"><p:blipFill><a:blip r:link="rId7"/></p:blipFill><p:spPr/></p:pic>`;
  const app = await sharedApp();
  await app.openFolderWith({
    'report.docx': makeDocx([`Costs${drawing('chart', '')}`, `Site${drawing('picture', picture)}`]),
  });
  await app.person.click('report.docx');
  await app.person.sees('Not shown here: 1 chart');
  await app.person.sees('This picture is not part of the file.');
});

test('a Word file shows all its words, each in its own cell, and the numbers that Word counts', async () => {
  const app = await sharedApp();
  const { person } = app;
  const run = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;
  const paragraph = (content: string, style = '', more = '') =>
    `<w:p><w:pPr><w:pStyle w:val="${style}"/>${more}</w:pPr>${content}</w:p>`;
  const cell = (text: string) => `<w:tc>${paragraph(run(text))}</w:tc>`;
  const control = (content: string) => `<w:sdt><w:sdtPr/><w:sdtContent>${content}</w:sdtContent></w:sdt>`;
  const shape = (kind: string, style: string, text: string, wrap = '') =>
    `<w:r><w:pict><v:${kind} xmlns:v="urn:schemas-microsoft-com:vml" style="${style};width:99pt;height:40pt"><v:textbox><w:txbxContent>${paragraph(run(text))}</w:txbxContent></v:textbox>${wrap}</v:${kind}></w:pict></w:r>`;
  const field = (data: string) =>
    `<w:r><w:fldChar w:fldCharType="begin"><w:ffData>${data}</w:ffData></w:fldChar></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>`;
  const removed = (mark: string) => `<w:rPr><w:${mark}/></w:rPr>`;
  const term = (name: string, text: string) => `<m:${name}><m:r><m:t>${text}</m:t></m:r></m:${name}>`;
  const stress = `<m:sSubSup>${term('e', 'σ')}${term('sub', 'x')}${term('sup', '2')}</m:sSubSup><m:d>${term('e', 'A')}</m:d>`;
  const body = [
    `<w:p><m:oMath xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math">${stress}</m:oMath></w:p>`,
    paragraph('<w:r><w:t>DIN 18202</w:t><w:noBreakHyphen/><w:t>1</w:t></w:r>'),
    paragraph(
      `${run('Sum: ')}<w:fldSimple w:instr="DOCPROPERTY Sum">${run('125.000 €')}</w:fldSimple>${run(' net')}`,
    ),
    paragraph(
      [
        field('<w:checkBox><w:default w:val="0"/><w:checked/></w:checkBox>'),
        run(' new '),
        field('<w:checkBox><w:default w:val="1"/><w:checked w:val="0"/></w:checkBox>'),
        run(' old '),
        field(
          '<w:ddList><w:result w:val="1"/><w:listEntry w:val="House"/><w:listEntry w:val="Hall"/></w:ddList>',
        ),
      ].join(''),
    ),
    paragraph(`<w:moveFrom>${run('Moved')}</w:moveFrom>`, '', removed('moveFrom')),
    paragraph(run('Kept')),
    paragraph(`<w:moveTo>${run('Moved')}</w:moveTo>`),
    '<w:tbl>',
    `<w:tr>${cell('Item')}${control(cell('20'))}${cell('300')}</w:tr>`,
    `<w:tr><w:trPr><w:del/></w:trPr>${cell('Deleted')}</w:tr>`,
    control(`<w:tr>${cell('Door')}<w:tc>${control(paragraph(run('40')))}</w:tc></w:tr>`),
    '</w:tbl>',
    `<w:p>${shape('rect', 'position:static', 'Boxed')}</w:p>`,
    `<w:p>${shape('shape', 'position:absolute;margin-left:300pt', 'Note', '<w:wrap type="square"/>')}${run('Text')}</w:p>`,
    paragraph(run('Scope'), 'Clause'),
    paragraph(`<w:del>${run('Old')}</w:del>`, 'Clause', removed('del')),
    paragraph(`${run('Terms')}<w:r><w:br w:type="page"/></w:r>${run('of payment')}`, 'Clause'),
    paragraph(run('Rates'), 'Detail'),
    paragraph(run('Late'), 'Clause', '<w:numPr><w:numId w:val="2"/></w:numPr>'),
  ];
  const numbering = [
    '<w:abstractNum w:abstractNumId="0">',
    '<w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="upperLetter"/><w:lvlText w:val="%1."/></w:lvl>',
    '<w:lvl w:ilvl="1"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:pStyle w:val="Detail"/><w:lvlText w:val="%1.%2"/></w:lvl>',
    '</w:abstractNum>',
    '<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>',
    '<w:num w:numId="2"><w:abstractNumId w:val="0"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="5"/></w:lvlOverride></w:num>',
  ];
  const styles = [
    '<w:style w:type="paragraph" w:styleId="Clause"><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr></w:style>',
    '<w:style w:type="paragraph" w:styleId="Detail"><w:basedOn w:val="Clause"/></w:style>',
  ];
  await app.openFolderWith({
    'contract.docx': docxOf(body.join(''), { numbering: numbering.join(''), styles: styles.join('') }),
  });
  await person.click('contract.docx');
  await person.sees('of payment');
  await person.sees('Boxed');
  const shown = await person.page.$$eval('.dolva-docx :is(article > p, tr)', (lines) =>
    lines.map((line) => {
      const { content } = getComputedStyle(line, '::before');
      const number = /^"(.*?)(?:\\9 ?)?"$/.exec(content)?.[1] ?? '';
      return `${number} ${[...(line.matches('tr') ? line.children : [line])].map((part) => part.textContent).join('|')}`.trim();
    }),
  );
  expect(shown).toEqual([
    'σx2(A)',
    'DIN 18202\u20111',
    'Sum: 125.000 € net',
    '☒ new ☐ old Hall',
    'Kept',
    'Moved',
    'Item|20|300',
    'Door|40',
    'Boxed',
    'NoteText',
    'A. Scope',
    'B. Terms',
    'of payment',
    'B.1 Rates',
    'E. Late',
  ]);
  // The agent gets the numbers as well.
  await person.selectText('Scope', 'Terms');
  await person.press('Add to chat');
  await person.sees('“A. Scope B. Terms”');
  // The text flows around the note.
  const note = '.dolva-docx [style*="float: right"]';
  expect(await person.page.$eval(note, ({ textContent }) => textContent)).toBe('Note');
});

test('a Word file shows struck text as struck and text on dark cells in white, and says that a part is left out', async () => {
  const run = (text: string, format = '') => `<w:r><w:rPr>${format}</w:rPr><w:t>${text}</w:t></w:r>`;
  const cell = (fill: string, text: string) =>
    `<w:tc><w:tcPr><w:shd w:fill="${fill}"/></w:tcPr><w:p>${text}</w:p></w:tc>`;
  const yellow = '<w:highlight w:val="yellow"/>';
  const body = [
    `<w:p>${run('10 %', '<w:strike/><w:u w:val="single"/>')}${run('20 %', '<w:dstrike/>')}${run('30 %', '<w:strike w:val="0"/><w:u w:val="single"/>')}</w:p>`,
    `<w:tbl><w:tr>${cell('1F3864', `${run('Item')}${run('Price', '<w:color w:val="auto"/>')}${run('Net', yellow)}`)}${cell('4472C4', run('Sum'))}</w:tr></w:tbl>`,
    `<w:p><w:r><w:ruby><w:rt>${run('guide')}</w:rt><w:rubyBase>${run('Tanaka')}</w:rubyBase></w:ruby></w:r></w:p>`,
    '<w:altChunk r:id="page"/>',
  ];
  const app = await sharedApp();
  const { person } = app;
  const styles =
    '<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:rPr><w:color w:val="auto"/></w:rPr></w:style>';
  await app.openFolderWith({ 'offer.docx': docxOf(body.join(''), { styles }) });
  await person.click('offer.docx');
  await person.sees('Not shown here: 1 text passage');
  const shown = await person.page.$$eval('.dolva-docx article span', (runs) =>
    runs.map((element) => {
      const { color, textDecorationLine } = getComputedStyle(element);
      return [element.textContent, element.closest('td') ? color : textDecorationLine];
    }),
  );
  const [black, white] = ['rgb(0, 0, 0)', 'rgb(255, 255, 255)'];
  expect(shown).toEqual([
    ['10 %', 'line-through'],
    ['20 %', 'line-through'],
    ['30 %', 'underline'],
    ['Item', white],
    ['Price', white],
    ['Net', black],
    ['Sum', black],
    ['Tanaka', 'none'],
  ]);
  // The agent gets the marks of struck text and the rows of tables.
  await person.click('Tanaka');
  await person.shortcut('Control', 'KeyA');
  await person.press('Add to chat');
  await person.sees('“~~10 %20 %~~30 % ItemPriceNet Sum Tanaka');
});

test('pictures of a Word file are cropped, turned and mirrored as in Word, and cover no text', async () => {
  const office = 'http://schemas.openxmlformats.org/drawingml/2006/picture';
  const half = { width: 40, height: 60, channels: 3 } as const;
  const scene = await sharp({ create: { ...half, background: 'red' } })
    .extend({ right: 40, background: 'lime' })
    .png()
    .toBuffer();
  // A camera that was held upright stores the photo turned, and notes how to turn it back.
  const photo = await sharp(scene).rotate(270).withMetadata({ orientation: 6 }).png().toBuffer();
  const picture = (
    file: string,
    [width, height]: readonly number[],
    frame: string,
    crop = '',
    floats = '',
  ) => {
    const size = `cx="${(width ?? 0) * 12_700}" cy="${(height ?? 0) * 12_700}"`;
    const shape = `<pic:pic><pic:blipFill><a:blip r:embed="${file}"/><a:srcRect ${crop}/></pic:blipFill><pic:spPr><a:xfrm ${frame}><a:ext ${size}/></a:xfrm></pic:spPr></pic:pic>`;
    const content = `<wp:extent ${size}/>${floats}<a:graphic><a:graphicData uri="${office}">${shape}</a:graphicData></a:graphic>`;
    const kind = floats ? 'anchor' : 'inline';
    const words = `<w:r><w:t>${'The wall has a crack. '.repeat(12)}</w:t></w:r>`;
    return `<w:p>${words}<w:r><w:drawing><wp:${kind}>${content}</wp:${kind}></w:drawing></w:r>${words}</w:p>`;
  };
  const body = [
    picture('photo', [60, 80], 'rot="5400000"'),
    picture('scene', [80, 60], 'flipH="1"'),
    picture('scene', [80, 60], '', 'l="50000"'),
    picture('scene', [80, 60], 'rot="16200000"', 'r="50000"', '<wp:wrapSquare wrapText="bothSides"/>'),
    picture('scan', [80, 60], ''),
  ];
  const pictures = {
    'photo.png': photo,
    'scene.png': scene,
    'scan.tiff': await sharp(scene).tiff().toBuffer(),
  };
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({ 'damage.docx': docxOf(body.join(''), { pictures }) });
  await person.click('damage.docx');
  await person.sees('This picture can only be shown by Word.');
  const shown = [];
  for (const image of await person.page.$$('.dolva-docx img')) {
    const { data, info } = await sharp(await image.screenshot())
      .removeAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true });
    const colourAt = (x: number) => {
      const [red = 0, green = 0] = data.subarray(
        (Math.round(info.height / 2) * info.width + Math.round(x * info.width)) * 3,
      );
      return red > green ? 'red' : 'green';
    };
    const covered = await image.evaluate((element) => {
      const box = element.getBoundingClientRect();
      const text = document.createRange();
      text.selectNodeContents(element.closest('article') ?? element);
      return [...text.getClientRects()].filter(
        ({ left, right, top, bottom, height }) =>
          height < 30 &&
          left < box.right - 1 &&
          right > box.left + 1 &&
          top < box.bottom - 1 &&
          bottom > box.top + 1,
      ).length;
    });
    shown.push([colourAt(0.2), colourAt(0.8), info.width > info.height, covered]);
  }
  expect(shown).toEqual([
    ['red', 'green', true, 0],
    ['green', 'red', true, 0],
    ['green', 'green', true, 0],
    ['red', 'red', false, 0],
  ]);
});

test('a Word file shows letterheads behind the text, and photos that are grouped with their labels', async () => {
  const picture = async (background: string) =>
    sharp({ create: { width: 8, height: 8, channels: 3, background } })
      .png()
      .toBuffer();
  const fill = (name: string) => `<pic:blipFill><a:blip r:embed="${name}"/></pic:blipFill>`;
  // Word for Mac stores a PDF logo twice.
  const logo = `<mc:AlternateContent><mc:Choice Requires="ma">${fill('plan')}</mc:Choice><mc:Fallback>${fill('logo')}</mc:Fallback></mc:AlternateContent>`;
  const size = `cx="${200 * 12_700}" cy="${50 * 12_700}"`;
  const position = (axis: string, at: number) =>
    `<wp:position${axis} relativeFrom="page"><wp:posOffset>${at * 12_700}</wp:posOffset></wp:position${axis}>`;
  const letterhead = `<w:p><w:r><w:drawing><wp:anchor behindDoc="1" relativeHeight="251658240">${position('H', 0)}${position('V', 10)}<wp:extent ${size}/><wp:wrapNone/><a:graphic><a:graphicData><pic:pic>${logo}<pic:spPr><a:xfrm><a:ext ${size}/></a:xfrm></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r></w:p>`;
  const member = (left: number, top: number, width: number, height: number) =>
    `style="position:absolute;left:${left};top:${top};width:${width};height:${height}"`;
  // The group is 400 points wide, and its own unit is a tenth of a point.
  const group = `<w:pict><v:group style="position:absolute;z-index:1;margin-left:50pt;margin-top:200pt;width:400pt;height:200pt;mso-position-horizontal-relative:page;mso-position-vertical-relative:page" coordsize="4000,2000" coordorigin="1000,0">
    <v:shape type="#_x0000_t75" ${member(1000, 0, 2000, 2000)}><v:imagedata r:id="photo"/></v:shape>
    <v:shape type="#_x0000_t202" ${member(1200, 200, 800, 300)} stroked="f"><v:textbox><w:txbxContent><w:p><w:r><w:t>Crack</w:t></w:r></w:p></w:txbxContent></v:textbox></v:shape>
    <v:line from="3200,1000" to="4800,1000" strokecolor="blue" strokeweight="6pt"/>
    <v:shape coordsize="10,10" path="ar0,0,10,10,0,5,5,0e" ${member(0, 0, 9, 9)}/>
  </v:group></w:pict>`;
  // LibreOffice states the origin for the members only, and not that the group is behind the text.
  const behind = `<mc:AlternateContent><mc:Choice/><mc:Fallback><w:pict><v:group style="position:absolute;margin-left:0;margin-top:380pt;width:100pt;height:50pt" coordsize="10,10"><v:rect style="position:absolute;width:10;height:10;mso-position-horizontal-relative:page;mso-position-vertical-relative:page" fillcolor="#ffa500" stroked="f"/></v:group></w:pict></mc:Fallback></mc:AlternateContent>`;
  // Word's cover pages state positions in thousandths of the page.
  const cover =
    '<w:pict><v:rect id="cover" style="position:absolute;width:50pt;height:50pt;z-index:1;mso-left-percent:800;mso-top-percent:700;mso-position-horizontal-relative:page;mso-position-vertical-relative:page" fillcolor="#0ff" stroked="f"><w:wrap type="square"/></v:rect></w:pict>';
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({
    'report.docx': docxOf(
      `<w:p><w:r>${group}</w:r><w:r>${behind}</w:r><w:r>${cover}</w:r></w:p><w:p><w:pPr><w:sectPr><w:headerReference w:type="default" r:id="head"/><w:pgSz w:w="11906" w:h="16838"/></w:sectPr></w:pPr></w:p>`,
      {
        headers: { head: letterhead },
        pictures: { 'logo.png': await picture('red'), 'photo.png': await picture('lime') },
      },
    ),
  });
  await person.click('report.docx');
  await person.sees('Crack');
  await person.sees('Not shown here: 1 drawing');
  const page = await person.page.$('.dolva-docx [data-page]');
  const { data, info } = await sharp(await page?.screenshot())
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  /** Returns the colour at a place on the page, in points. */
  const colourAt = (x: number, y: number) => {
    const scale = info.width / 595.3;
    const at = 3 * (Math.round(y * scale) * info.width + Math.round(x * scale));
    return data.subarray(at, at + 3).toString('hex');
  };
  const places = {
    logo: [5, 15],
    photo: [60, 390],
    'group behind the photo': [20, 390],
    label: [140, 245],
    line: [350, 303],
    cover: [480, 595],
  };
  expect(Object.entries(places).map(([name, [x = 0, y = 0]]) => [name, colourAt(x, y)])).toEqual([
    ['logo', 'ff0000'],
    ['photo', '00ff00'],
    ['group behind the photo', 'ffa500'],
    ['label', 'ffffff'],
    ['line', '0000ff'],
    ['cover', '00ffff'],
  ]);
});

test('the pages of a Word file have their headers and numbers, and their lines and tabs are where Word has them', async () => {
  const text = (content: string) => `<w:r><w:t>${content}</w:t></w:r>`;
  const tab = '<w:r><w:tab/></w:r>';
  const field = (name: string, result = '1', inner = '') =>
    `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> ${name} </w:instrText></w:r>${inner}<w:r><w:fldChar w:fldCharType="separate"/></w:r>${text(result)}<w:r><w:fldChar w:fldCharType="end"/></w:r>`;
  const section = (content: string, properties = '') =>
    `${content}<w:p><w:pPr><w:sectPr>${properties}<w:pgSz w:w="11906" w:h="16838"/></w:sectPr></w:pPr></w:p>`;
  const prices = ['9,50', '1.200,00']
    .map((price) => `${text('Wall')}${tab}${text(price)}${tab}${text(`${price} €`)}`)
    .map(
      (line) =>
        `<w:p><w:pPr><w:tabs><w:tab w:val="decimal" w:pos="4000"/><w:tab w:val="right" w:pos="8000"/></w:tabs></w:pPr>${line}</w:p>`,
    );
  const longEntry = `<w:p><w:pPr><w:tabs><w:tab w:val="right" w:pos="8000"/></w:tabs></w:pPr>${text('1')}${tab}${text('Windows and doors '.repeat(9))}${tab}${text('12')}</w:p>`;
  const atEdge = `<w:p><w:pPr><w:tabs><w:tab w:val="decimal" w:pos="11900"/></w:tabs></w:pPr>${text('Sum')}${tab}${text('12,50')}</w:p>`;
  const first =
    '<w:headerReference w:type="first" r:id="cover"/><w:headerReference w:type="default" r:id="head"/>';
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({
    'offer.docx': docxOf(
      [
        section(
          '<w:p><w:r><w:rPr><w:sz w:val="96"/></w:rPr><w:t>New windows for the harbour house</w:t></w:r></w:p>',
          `${first}<w:titlePg/>`,
        ),
        section([...prices, longEntry, atEdge].join('')),
        section(`<w:p>${text('Terms')}</w:p>`, '<w:type w:val="continuous"/><w:cols w:num="2"/>'),
        section(`<w:p>${text('Plan')}</w:p>`, '<w:headerReference w:type="default" r:id="other"/>'),
      ].join(''),
      {
        headers: {
          cover: `<w:p>${field('IF', 'Offer', field('PAGE'))}</w:p>`,
          head: `<w:p>${text('Page ')}${field('PAGE')}${text(' of ')}<w:fldSimple w:instr="NUMPAGES">${text('1')}</w:fldSimple></w:p>`,
          other: `<w:p>${text('Plan ')}${field('PAGE \\* MERGEFORMAT')}</w:p>`,
        },
      },
    ),
  });
  await person.click('offer.docx');
  await person.sees('Plan 3');
  const headers = await person.page.$$eval('.dolva-docx header', (all) =>
    all.map((header) => header.textContent),
  );
  expect(headers).toEqual(['Offer', 'Page 2 of 4', 'Plan 3', 'Plan 4']);
  // The lines of a large title don't overlap.
  const overlap = await person.page.$eval('.dolva-docx [data-page="1"] article span', (title) => {
    const lines = [...title.getClientRects()];
    return (lines[0]?.bottom ?? 0) - (lines.at(-1)?.top ?? 0);
  });
  expect(overlap).toBeLessThan(1);
  // Decimals and right ends are below each other.
  const ends = await person.page.$$eval('.dolva-docx [data-page="2"] article p:has(.docx-tab)', (lines) =>
    lines.map((line) =>
      [...line.querySelectorAll('span:not(:has(*), .docx-tab)')]
        .slice(1)
        .map((part) => part.getBoundingClientRect().right),
    ),
  );
  const [short = [], long = [], wrapped = [], [edge = 0] = []] = ends;
  expect(short.map((end, at) => Math.abs(end - (long[at] ?? 0)) < 1)).toEqual([true, true]);
  expect((short[1] ?? 0) - (short[0] ?? 0)).toBeGreaterThan(100);
  expect(wrapped[1]).toBeCloseTo(short[1] ?? 0, 0);
  // A number whose decimals don't fit stays in its line.
  expect(edge).toBeGreaterThan(short[1] ?? 0);
});
