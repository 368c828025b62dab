/*
 * Exercises the heuristics that cut a manuscript into chapters, order its files and read its title
 * page, by handing them short made-up texts and comparing the whole result. Nearly everything goes
 * through splitBook, whose result holds the front matter, the pages and a flag for subheadings.
 * Two helpers keep the cases short: one joins blocks into a manuscript, the other reduces the
 * result to a list of titles. The large table covers which lines count as headings, and the tests
 * after it cover the text that is cut, pasted contents lists, speed, numbers in titles, reading
 * order and book details. The cases share constants but no state that changes, so they can run in
 * any order.
 */
import { expect, test } from 'vitest'
import { agreedDetails, frontInfo, isTitlePage } from './details'
import { draftOrder, folderOrder } from './readingOrder'
import { headingsMissingIn as missingHeadings, splitBook } from './splitBook'
import { headingNumber } from './titles'

/** "~" stands for a paragraph of the story. */
const book = (...blocks: string[]) => blocks.map((block) => (block === '~' ? 'It went on.' : block)).join('\n\n')
/**
 * A whole sentence of 58 characters, where "~" gives one of 11. Cases use it when sections must
 * have some length, such as nine or twenty of them below a heading. Shortening it changes how long
 * those sections are, and with that what the cases prove.
 */
const RAINED = 'It rained all night, and in the morning the road was gone.'
/**
 * Serves as input and as expected result alike, so the order counts: the lists are compared item
 * by item. One case uses the names as they are, another makes "Rain on Sea" and "Rain on Land" of
 * them, so that no title comes twice.
 */
const POEMS = ['Rain', 'Wind', 'Frost', 'Fog', 'Hail']
/**
 * Leaves of each page just its title, with brackets around that of a part: a page titled "Spring"
 * whose kind is "part" becomes "[Spring]". Front matter and the text of the pages are lost here,
 * so tests about those call splitBook themselves. Without `headings` the function has to find the
 * chapters on its own; with them it looks for the given ones.
 */
const titles = (text: string, headings?: string[]) =>
  splitBook(text, headings).pages.map(({ title, kind }) => (kind === 'part' ? `[${title}]` : title))

// Each row holds a name for the test, a manuscript and the titles expected from it. Blank space in
// the manuscripts is part of the case. Blocks are joined by two line breaks, so one that starts
// with "\n\n" has three empty lines above it instead of one, and "\f" starts a new page. A block
// becomes a story paragraph if it is exactly "~"; "~" inside a longer block stays as typed. When
// adding a row, keep the gaps even, or a title may stand out for another reason than the one
// meant.
test.each([
  [
    'labels with their titles',
    book('CHAPTER I\nThe Storm', '~', 'Chapter Two', 'After the Rain', '~', 'Chapter 3.', 'Calm', '~'),
    ['CHAPTER I: The Storm', 'Chapter Two: After the Rain', 'Chapter 3. Calm'],
  ],
  [
    'labels and names right above the story',
    book('Chapter 1\nIt rained.', '~', 'Chapter 2\nSalt\nIt rained. “Eleven?”', '~', 'Chapter 3\\\n“No.”', '~'),
    ['Chapter 1', 'Chapter 2: Salt', 'Chapter 3'],
  ],
  [
    'names between their labels and the story',
    book(...['Salt', 'Ash', 'Rain'].flatMap((name, at) => [`Chapter ${at + 1}`, `${name}\n${RAINED}`, '~'])),
    ['Chapter 1: Salt', 'Chapter 2: Ash', 'Chapter 3: Rain'],
  ],
  [
    'names right above the story below a title page',
    book('Tides', 'by Ann Lee', ...['Salt', 'Ash', 'Rain'].flatMap((name) => [`\n${name}\nIt rained.`, '~', '~'])),
    ['Salt', 'Ash', 'Rain'],
  ],
  [
    'names right above the story that are set apart, and no signs in it',
    book(
      ...['Das Salz', 'Die Nacht', 'Ende'].flatMap((name) => [
        `\n${name}\nEs war kalt.`,
        '~',
        '~',
        'Das Boot\nKein Zutritt.',
      ]),
    ),
    ['Das Salz', 'Die Nacht', 'Ende'],
  ],
  [
    'names, and no places and dates set apart below them',
    book(
      ...['ANNA', 'TOM', 'ADA'].flatMap((name) => [
        `\n\n${name}\n`,
        'Oslo, 3 May 1932\nDear Tom, I am well.',
        ...['~', '~', '~'],
      ]),
    ),
    ['ANNA', 'TOM', 'ADA'],
  ],
  [
    'narrators that come again, with one who speaks once',
    book(
      '# Tides\nby Ada Lane',
      ...['Prologue', 'Ann', 'Tom', 'Ada', 'Ann', 'Tom'].flatMap((name) => [`# ${name}`, '~']),
    ),
    ['Prologue', 'Ann', 'Tom', 'Ada', 'Ann', 'Tom'],
  ],
  [
    'marked parts, though most have a single chapter',
    book('# Spring', '## The Ferryman', '~', '# Summer', '## Eggs', '~', '# Autumn', '## Salt', '~'),
    ['[Spring]', 'The Ferryman', '[Summer]', 'Eggs', '[Autumn]', 'Salt'],
  ],
  [
    'parts with a single chapter each that only empty lines mark',
    book(
      ...['Winter', 'Thirteen Keys', '~', 'Spring', 'What Dora Saw', '~', 'Summer', 'Saltpans', '~'].flatMap((line) =>
        line === '~' ? line : ['', line],
      ),
    ),
    ['[Winter]', 'Thirteen Keys', '[Spring]', 'What Dora Saw', '[Summer]', 'Saltpans'],
  ],
  [
    'numbered poems without their first lines',
    book(
      'I',
      'The boats came home\nBefore the wind.\nNobody sang.',
      'II',
      'Salt on the rope\nSalt on the hand.\nNobody sang.',
    ),
    ['I', 'II'],
  ],
  [
    'a chapter that is still to be written',
    book('Chapter 1', '~', 'Chapter 2\n[Dora finds the key]', 'Chapter 3', '~'),
    ['Chapter 1', 'Chapter 2: [Dora finds the key]', 'Chapter 3'],
  ],
  [
    'names that count up themselves',
    book('Chapter 1', 'The First Day', '~', 'Chapter 2', 'The Storm', '~', 'Chapter 3', 'The Second Day', '~'),
    ['Chapter 1: The First Day', 'Chapter 2: The Storm', 'Chapter 3: The Second Day'],
  ],
  [
    'names right above a quotation',
    book('Chapter 1\nSalt\n“Cold burns.”\n— Ada Lane', '~', 'Chapter 2\nAsh\n“Heat cools.”\n— Ada Lane', '~'),
    ['Chapter 1: Salt', 'Chapter 2: Ash'],
  ],
  [
    'labels right above a quotation and a message',
    book('Chapter 1\n“Cold burns.”\n— Ada Lane', '~', 'Chapter 2\nWhere are you?\nOn the train.\nWhich train?', '~'),
    ['Chapter 1', 'Chapter 2'],
  ],
  [
    'numbers right above their poems',
    book('I\nThe heron stands\nwhere the water was.\nIt has forgotten the fish.', 'II\nAll night\nthe pump\nbreathed.'),
    ['I', 'II'],
  ],
  [
    'names, and no parts where each has a place and a date below it',
    book(...['Salt', 'Ash', 'Rain'].flatMap((name, at) => [`\n\n${name}`, `Oslo, ${at + 3} May 1932`, '~', '~'])),
    ['Salt', 'Ash', 'Rain'],
  ],
  [
    'names, and no signs right above the story',
    book(
      ...['Salt', 'Ash', 'Rain', 'Home'].flatMap((name) => [name, '~', 'Harbour Office\nClosed today.', '~']),
    ).replaceAll('\n\n', '\n\n\n'),
    ['Salt', 'Ash', 'Rain', 'Home'],
  ],
  [
    'labels above their numbers',
    book('PART\nONE', 'CHAPTER', '1', 'The Storm', '~', 'CHAPTER', '2', 'After the Rain', '~'),
    ['[PART ONE]', 'CHAPTER 1: The Storm', 'CHAPTER 2: After the Rain'],
  ],
  [
    'parts',
    book('Part One', 'Chapter 1', '~', 'Part Two', 'Part Three', 'Chapter 2', '~'),
    ['[Part One]', 'Chapter 1', '[Part Three]', 'Chapter 2'],
  ],
  [
    'one prologue at most',
    book('Prologue', '~', 'Interlude', '~', 'Prologue', '~', 'Interlude', '~'),
    ['Prologue', 'Interlude', 'Interlude'],
  ],
  [
    'a prologue and an epilogue with names',
    book('Prologue: Salt', '~', 'Chapter 1', '~', 'Interlude: Ash', '~', 'Chapter 2', '~', 'Epilogue – Rain', '~'),
    ['Prologue: Salt', 'Chapter 1', 'Interlude: Ash', 'Chapter 2', 'Epilogue – Rain'],
  ],
  [
    'no prose',
    book('Chapter 1', '~', 'Part one of the plan was simple.', '~', 'Chapter 2,', '~', 'Chapter 3', '~'),
    ['Chapter 1', 'Chapter 3'],
  ],
  [
    'nothing in comments and code',
    book('# A', '<!--\n\n# B\n\n-->', '```\n\n# C\n\n```', '# D\n<!-- ILLUS: a.png -->', '~'),
    ['A', 'D'],
  ],
  ['numbers that count up', book('3. Gate', '~', 'IV', '~', 'Five: Wall', '~'), ['3. Gate', 'IV', 'Five: Wall']],
  [
    'numbers before names that are some, too',
    book('I. Gate', '~', 'II. Eighty-Six', '~', 'III. Wall', '~'),
    ['I. Gate', 'II. Eighty-Six', 'III. Wall'],
  ],
  [
    'labels above somebody’s words',
    book('Kapitel 1', '»Ja.«', '~', 'Kapitel 2', '« Où ? »', '~', 'Kapitel 3', '‘Oh!’', '~'),
    ['Kapitel 1', 'Kapitel 2', 'Kapitel 3'],
  ],
  ['labels without a space', book('Chapter1', '~', 'ch.2', '~', 'CHAPTER-3', '~'), ['Chapter 1', 'ch 2', 'CHAPTER 3']],
  ['labels in small letters', book('chapter one.', '~', 'chapter two.', '~'), ['chapter one.', 'chapter two.']],
  ['numbers before a bracket', book('1)', '~', '2)', '~', '3)', '~'), ['1', '2', '3']],
  ['escaped numbers', book('1\\. Gate', '~', '2\\. Wall', '~'), ['1. Gate', '2. Wall']],
  [
    'no chapter in the author’s address',
    book('Ann Lee', '12 Quay Road', 'Hull', 'HU1 2AB', 'ann@lee.example', 'Tides', 'Chapter 1', '~', 'Chapter 2', '~'),
    ['Chapter 1', 'Chapter 2'],
  ],
  [
    'no chapter in a title page that does not say “by”',
    book('Salt Road', 'Ann Lee\n12 Quay Road\nHull HU1 2AB\n01482 555013', 'Chapter 1', '~', 'Chapter 2', '~'),
    ['Chapter 1', 'Chapter 2'],
  ],
  [
    'no chapter in a title page with a quotation',
    book('Salt Road', 'Ann Lee', '“Cold burns.”', '— Ada Lane', 'Chapter 1', '~', 'Chapter 2', '~'),
    ['Chapter 1', 'Chapter 2'],
  ],
  [
    'no chapter in the title page of a collection',
    book('\n\nLow Water', 'poems', 'Ann Lee', ...['Salt', 'Ash', 'Rain'].flatMap((name) => [`\n\n${name}`, '~'])),
    ['Salt', 'Ash', 'Rain'],
  ],
  [
    'no chapter in the author’s name above a dedication and a quotation',
    book(
      ...['Salt Road', 'Ann Lee', 'For Tom, who kept the lamp.', '“Cold burns.”', '— Ada Lane'],
      ...['Thirteen Keys', 'The Salt', 'The Ash', 'Home'].flatMap((name) => [name, 'It went on. '.repeat(100)]),
    ),
    ['Thirteen Keys', 'The Salt', 'The Ash', 'Home'],
  ],
  [
    'no chapter or part above the author’s name',
    book(
      ...[
        'Ann Lee\n12 Quay Road\nHull HU1 2AB\n01482 555013',
        '82,000 words',
        '\nTides',
        'Book Two of the Flood',
        'by Ann Lee',
      ],
      ...['Salt', 'Ash', 'Rain'].flatMap((name) => [`\n${name}`, '~', '~']),
    ),
    ['Salt', 'Ash', 'Rain'],
  ],
  [
    'no chapter in an address where each line is a paragraph',
    [
      ...['Ann Lee', '12 Quay Road', 'Hull', '555-0148', '', '82,000 words', '', '', 'Tides', '', 'by Ann Lee'],
      ...['Salt', 'Ash', 'Rain', 'Home'].flatMap((name) => [
        name,
        ...Array(9).fill('It went on for days and days, as it always had.'),
      ]),
    ].join('\n'),
    ['Salt', 'Ash', 'Rain', 'Home'],
  ],
  [
    'a list of people below the title page, but nothing in the length and the agent',
    book(
      ...['Tides', 'by Ann Lee', '\n\n82,000 words', 'Agent:', 'Jon Reed', '12 Quay Road'],
      ...['\n\nWho Is Who', 'Ann, a keeper', 'Tom, her son', 'Old Meg'],
      ...[1, 2].flatMap((n) => [`\n\nChapter ${n}`, '~', '~', '~']),
    ),
    ['Who Is Who', 'Chapter 1', 'Chapter 2'],
  ],
  [
    'short notes that begin as a dedication does',
    book(
      ...['Tides', 'by Ann Lee', '\fFor Tom', '\fThanks', 'To Jo, for the boat.'],
      ...['\fAuthor’s Note', 'To write this took years.'],
      ...[1, 2, 3].flatMap((n) => [`\fChapter ${n}`, '~', '~']),
    ),
    ['Thanks', 'Author’s Note', 'Chapter 1', 'Chapter 2', 'Chapter 3'],
  ],
  [
    'a long page whose title reads like a name above an address',
    book('Harbour Lights', ...Array(40).fill('~'), 'Write to ann@lee.example.', 'Chapter 1', '~', 'Chapter 2', '~'),
    ['Harbour Lights', 'Chapter 1', 'Chapter 2'],
  ],
  ['no numbers that skip', book('1. Gate', '~', '3. Wall', '~'), []],
  [
    'titled chapters between a prologue and an epilogue',
    book('# Tides', 'by Ann', '# Prologue', '~', '# Gate', '~', '# Wall', '~', '# Epilogue', '~'),
    ['Prologue', 'Gate', 'Wall', 'Epilogue'],
  ],
  [
    'titled chapters one level below the parts',
    book('# Prologue', '~', '# Part One', '## Gate', '~', '### Noon', '~', '# Part Two', '## Wall', '~'),
    ['Prologue', '[Part One]', 'Gate', '[Part Two]', 'Wall'],
  ],
  [
    'titled chapters two levels below the parts',
    book(...['Day', 'Night'].flatMap((part) => [`# ${part}`, `### ${part} Gate`, '~', `### ${part} Wall`, '~'])),
    ['[Day]', 'Day Gate', 'Day Wall', '[Night]', 'Night Gate', 'Night Wall'],
  ],
  [
    'headings, and no captions below them',
    book(...['1 Salt', '2 Ash', '3 Rain'].flatMap((title, at) => [`# ${title}`, '~', `Table ${at + 1}. Tides.`, '~'])),
    ['1 Salt', '2 Ash', '3 Rain'],
  ],
  [
    'headings with a picture’s caption right below',
    book(
      ...['Salt', 'Ash', 'Rain'].flatMap((title, at) => [
        `# ${title}`,
        ...[1, 2].flatMap((more) => [`Figure ${2 * at + more}: The bay`, '~', '~']),
      ]),
    ),
    ['Salt', 'Ash', 'Rain'],
  ],
  [
    'numbered letters below titled parts',
    book('# Day', '## Letter 1', '~', '## Letter 2', '~', '# Night', '## Letter 3', '~', '## Letter 4', '~'),
    ['[Day]', 'Letter 1', 'Letter 2', '[Night]', 'Letter 3', 'Letter 4'],
  ],
  [
    'the first chapters below a long preface and introduction',
    book('Preface', ...Array(9).fill('~'), 'Introduction', ...Array(9).fill('~'), 'Chapter 1', '~', 'Chapter 2', '~'),
    ['Preface', 'Introduction', 'Chapter 1', 'Chapter 2'],
  ],
  [
    'no sections of a chapter',
    book('# Gate', '## Introduction', '~', '## Rules', '~', '## Ends', '~', '# Wall', '~'),
    ['Gate', 'Wall'],
  ],
  [
    'numbered chapters in parts, with a prologue and an epilogue',
    book('PROLOGUE', '~', 'PART ONE\nThe Sea', 'I', '~', 'II', '~', 'PART TWO', 'I', '~', 'II', '~', 'EPILOGUE', '~'),
    ['PROLOGUE', '[PART ONE: The Sea]', 'I', 'II', '[PART TWO]', 'I', 'II', 'EPILOGUE'],
  ],
  ['headings before a single label', book('# Gate', '~', 'Chapter 9', '~', '# Wall', '~'), ['Gate', 'Wall']],
  [
    'what a contents list names',
    book('Contents', '1. The Gate .... 3\nThe Wall 9', 'Chapter 1', 'THE GATE', '~', 'The Wall', '~'),
    ['Chapter 1: THE GATE', 'The Wall'],
  ],
  [
    'what a contents list names beside the labelled chapters',
    book(
      ...['Contents', 'Short Forms 1\nChapter 1 3\nChapter 2 9\nShips and Crews 12'],
      ...['Short Forms', 'Chapter 1', 'Chapter 2', 'Ships and Crews'].flatMap((head) => [head, '~']),
    ),
    ['Short Forms', 'Chapter 1', 'Chapter 2', 'Ships and Crews'],
  ],
  [
    'titles that nothing sets apart, and no copyright page',
    book('Copyright © 2027', 'All rights reserved. No part may be copied.', ...POEMS.flatMap((name) => [name, '~'])),
    POEMS,
  ],
  [
    'what a contents list names in another language',
    book('Inhalt', 'Salz 3\nDie Nacht 9\nRegen 12', 'Salz', '~', 'Die Nacht', '~', 'HALT', '~', 'Regen', '~'),
    ['Salz', 'Die Nacht', 'Regen'],
  ],
  [
    'what a contents list names above the numbers of its pages',
    book('Contents', 'Salt', '3', 'Rain', '63', 'Snow', '85', 'Salt', '~', 'Rain', '~', 'Snow', '~'),
    ['Salt', 'Rain', 'Snow'],
  ],
  [
    'no label in the last line of a contents list',
    book('Contents', 'Salt 3', 'Rain 63', 'Salt', '~', 'Rain', '~'),
    ['Salt', 'Rain'],
  ],
  [
    'the first chapter under a list of bare labels',
    book('Contents', 'Chapter 1\nChapter 2\nChapter 3', 'Chapter 1', '~', 'Chapter 2', '~', 'Chapter 3', '~'),
    ['Chapter 1', 'Chapter 2', 'Chapter 3'],
  ],
  [
    'parts above the chapters of a contents list',
    book('Contents', 'Part One\nChapter 1\nChapter 2', 'Part One', 'Chapter 1', '~', 'Book Two', 'Chapter 2', '~'),
    ['[Part One]', 'Chapter 1', '[Book Two]', 'Chapter 2'],
  ],
  [
    'a titled part that has no text of its own',
    book('Contents', 'Part One: The Sea\nGate\nWall', 'Part One: The Sea', 'Gate', '~', 'Wall', '~'),
    ['[Part One: The Sea]', 'Gate', 'Wall'],
  ],
  [
    'a part above a chapter whose title stands under its label',
    book('Contents', 'Part One\nChapter 1: Gate\nChapter 2', 'Part One', 'Chapter 1', 'Gate', '~', 'Chapter 2', '~'),
    ['[Part One]', 'Chapter 1: Gate', 'Chapter 2'],
  ],
  [
    'Markdown headings with the story on the next line',
    book('# Chapter 1\nShe ran.', `# Chapter 2\n${'It went on. '.repeat(20)}`, '# Chapter 3', '~'),
    ['Chapter 1', 'Chapter 2', 'Chapter 3'],
  ],
  [
    'lines of the classic format',
    ':c: **Chapter 1**\n\tIt went on.\n:c: Chapter 2\n\tIt went on.',
    ['Chapter 1', 'Chapter 2'],
  ],
  [
    'any label that counts up, and begins again in each part',
    book('INFERNO', 'Canto I', '~', 'Canto II', '~', '\n\nPARADISO', 'Canto I', '~', 'Canto II', '~'),
    ['Canto I', 'Canto II', 'Canto I', 'Canto II'],
  ],
  [
    'the acts of a play, not its scenes',
    book('First Act', 'Scene 1', '~', 'Scene 2', '~', 'Second Act', 'Scene 1', '~', 'Scene 2', '~'),
    ['First Act', 'Second Act'],
  ],
  [
    'the acts of a French play, of which the first is spelled out',
    book('ACTE PREMIER', 'Scène 1', '~', 'Scène 2', '~', 'ACTE II', 'Scène 1', '~', 'Scène 2', '~'),
    ['ACTE PREMIER', 'ACTE II'],
  ],
  [
    'letters before the chapters, and a note that is headed like them',
    book(
      'LETTER ONE',
      ...['~', '~', '~'],
      ...['LETTER TWO', 'CHAPTER ONE', 'CHAPTER TWO', 'NOTE'].flatMap((head) => [`\n\n${head}`, '~']),
    ),
    ['LETTER ONE', 'LETTER TWO', 'CHAPTER ONE', 'CHAPTER TWO', 'NOTE'],
  ],
  [
    'titles that are set apart, and the parts among them, but no scenes',
    book(
      '\n\nSALT',
      '\n\nWho Goes There?',
      '~',
      '\nShe left.',
      '~',
      '\n\nThe Long Way Back',
      '~',
      '~',
      '\n\nAGAIN',
      '\n\nAsh',
      '~',
    ),
    ['[SALT]', 'Who Goes There?', 'The Long Way Back', '[AGAIN]', 'Ash'],
  ],
  [
    'titled chapters, not the sections that are numbered in each',
    book(...['Salt', 'Ash', 'Rain'].flatMap((title) => [`\n\n${title}`, 'I', '~', 'II', '~', 'III', '~'])),
    ['Salt', 'Ash', 'Rain'],
  ],
  [
    'chapters, not the days in them that are set apart as much',
    book(...[1, 2, 3].flatMap((n) => [`\n\nChapter ${n}`, '~', '\n\nMonday', '~', '\n\nTuesday', '~'])),
    ['Chapter 1', 'Chapter 2', 'Chapter 3'],
  ],
  [
    'titles in small letters',
    book('\n\nsalt', '~', '\n\nwho goes there', '~', '~', '\n\nash', '~'),
    ['salt', 'who goes there', 'ash'],
  ],
  [
    'names of any kind where most chapters have one',
    book('Chapter 1', 'Gate', '~', 'Chapter 2', '“Barrels! Any Barrels?”', '~', 'Chapter 3', 'A Letter from Home', '~'),
    ['Chapter 1: Gate', 'Chapter 2: “Barrels! Any Barrels?”', 'Chapter 3: A Letter from Home'],
  ],
  [
    'names above their labels or numbers',
    book('\n\nThe Gate', 'Chapter One', '~', '\n\nRain\nChapter Two', '~', '\n\nThe Wall', 'Chapter Three', '~'),
    ['Chapter One: The Gate', 'Chapter Two: Rain', 'Chapter Three: The Wall'],
  ],
  [
    'names that are written as sentences',
    book('Kapitel 1', 'Was niemand wissen wollte', '~', 'Kapitel 2', 'Wer am Ende bleibt', '~'),
    ['Kapitel 1: Was niemand wissen wollte', 'Kapitel 2: Wer am Ende bleibt'],
  ],
  [
    'names that end in a stop, as their labels do',
    book('CHAPTER I.', 'THE GATE.', '~', 'CHAPTER II.', 'A BORROWED COAT.', '~', 'CHAPTER III.', 'She left.', '~'),
    ['CHAPTER I. THE GATE.', 'CHAPTER II. A BORROWED COAT.', 'CHAPTER III.'],
  ],
  [
    'no names in the first lines of poems',
    book('Canto 1', 'We slept on the shore', 'And rowed home', 'Canto 2', 'Nobody came to us', 'Nor called'),
    ['Canto 1', 'Canto 2'],
  ],
  [
    'a listed title once, and not where it is said aloud',
    book('Contents', 'Salt ..... 3\nChristine! ..... 9', '\n\nSalt', '~', 'Christine!', '~', '\n\nChristine!', '~'),
    ['Salt', 'Christine!'],
  ],
  [
    'chapters in other languages',
    book('Vorwort', '~', 'Erstes Kapitel', '~', 'Zweites Kapitel', '~'),
    ['Vorwort', 'Erstes Kapitel', 'Zweites Kapitel'],
  ],
  [
    'labels that nothing sets apart in still others',
    book('Första kapitlet', '~', 'Andra kapitlet', '~', 'Пролог', '~', 'Розділ перший', '~'),
    ['Första kapitlet', 'Andra kapitlet', 'Пролог', 'Розділ перший'],
  ],
  [
    'labels in scripts that write numbers or vowels otherwise',
    book('第一章　港', '~', '제2장 나루', '~', 'الفصل الثالث', '~', 'あとがき', '~'),
    ['第一章 港', '제2장 나루', 'الفصل الثالث', 'あとがき'],
  ],
  ['any label with marks on its letters', book('अध्याय 1', '~', 'अध्याय 2', '~'), ['अध्याय 1', 'अध्याय 2']],
  [
    'headings with marks around them, or in tags',
    book('=== Chapter 1 ===', '~', 'Chapter 2 -----', '~', '<h2 align="center">Chapter 3</h2>', '~'),
    ['Chapter 1', 'Chapter 2', 'Chapter 3'],
  ],
  [
    'the chapters of a textbook, not their sections',
    book(
      ...['1 Soil', '2 Rain', '3 Seed'].flatMap((head) => [
        `# ${head}`,
        `## ${head[0]}.1 Terms`,
        '~',
        `## ${head[0]}.2 Uses`,
        '~',
      ]),
    ),
    ['1 Soil', '2 Rain', '3 Seed'],
  ],
  [
    'chapters of a textbook, not the summary in each',
    book(...['1: Soil', '2: Rain'].flatMap((head) => [`# Chapter ${head}`, '~', '## Chapter Summary', '~'])),
    ['Chapter 1: Soil', 'Chapter 2: Rain'],
  ],
  [
    'parts in other languages',
    book('Première partie', 'Chapitre premier', '~', 'פרק י"א - הים', '~', 'Parte segunda', 'Capítulo tres', '~'),
    ['[Première partie]', 'Chapitre premier', 'פרק י"א - הים', '[Parte segunda]', 'Capítulo tres'],
  ],
  [
    'no numbered sections of stories',
    book('# Gate', '## 1', '~', '## 2', '~', '## 3', '~', '# Ash', '## 1', '~', '## 2', '~', '## 3', '~'),
    ['Gate', 'Ash'],
  ],
  [
    'names, and no speech that has a smaller gap above it, as each chapter’s first words have',
    [
      ...['Harbours', '', 'A Novel', '', 'by Ann Lee', '', '', '', 'Part One'],
      ...['The Long Road', 'Salt', 'Rain', 'Ash'].flatMap((name, at) => [
        ...['', '', '', name, '', `    ${at ? 'It went on.' : '“Well, I never!” said Tom; “what is your hurry?”'}`],
        ...Array(9).fill(`    ${RAINED}`),
      ]),
    ].join('\n'),
    ['[Part One]', 'The Long Road', 'Salt', 'Rain', 'Ash'],
  ],
  [
    'narrators’ names below labels, though one also stands below “Epilogue”',
    book(
      ...['Chapter 1', 'Chapter 2', 'Chapter 3', 'Epilogue'].flatMap((label, at) => [
        label,
        at % 2 ? 'Cole' : 'Ivy',
        '~',
      ]),
    ),
    ['Chapter 1: Ivy', 'Chapter 2: Cole', 'Chapter 3: Ivy', 'Epilogue'],
  ],
  [
    'chapters, though the contents list their sections, too',
    book(
      ...['Contents', 'Soil\nRed Soil\nGrey Soil\nSeed\nRed Seed\nGrey Seed'],
      ...['Soil', 'Seed'].flatMap((name) =>
        [`# ${name}`, ...Array(9).fill(RAINED)].concat(
          ['Red', 'Grey'].flatMap((colour) => [`## ${colour} ${name}`, ...Array(9).fill(RAINED)]),
        ),
      ),
    ),
    ['Soil', 'Seed'],
  ],
  [
    'labelled chapters, though the contents list their sections, too',
    book(
      ...['Contents', 'Chapter 1: Soil\nRed Soil\nChapter 2: Seed\nRed Seed'],
      ...['Soil', 'Seed'].flatMap((name, at) => [`# Chapter ${at + 1}: ${name}`, '~', `## Red ${name}`, '~', '~']),
    ),
    ['Chapter 1: Soil', 'Chapter 2: Seed'],
  ],
  [
    'chapters that say in a sentence what their long sections are about',
    book(
      ...['Soil', 'Seed', 'Rain'].flatMap((name) =>
        [`# ${name}`, 'This chapter is about it.'].concat(
          ['Red', 'Grey'].flatMap((colour) => [`## ${colour} ${name}`, ...Array(20).fill(RAINED)]),
        ),
      ),
    ),
    ['Soil', 'Seed', 'Rain'],
  ],
  [
    'a book that is divided only into parts',
    book('Part One', '~', 'Part the Second', '~'),
    ['Part One', 'Part the Second'],
  ],
  [
    'no part in a series, named on the title page, and no chapter in the last words',
    book('Tides', 'Book One of the Salt Saga', 'Ann Lee', '\n\nChapter 1', '~', '\n\nChapter 2', '~', '\n\nTHE END'),
    ['Chapter 1', 'Chapter 2'],
  ],
  [
    'a first poem that ends as an imprint does',
    book('# Ebb', 'He left me', 'a chair', 'and eleven books', '# Gate', '~', '# Wall', '~'),
    ['Ebb', 'Gate', 'Wall'],
  ],
  [
    'no title page that has the dedication, a publisher or a date below it',
    book('Tides', 'A Novel', 'Ann Lee', 'For Tom.', 'Lane Press', 'Hull, May 2026', '# Gate', '~', '# Wall', '~'),
    ['Gate', 'Wall'],
  ],
  [
    'no title with a number, and no page of thanks or quotations below it',
    book('Pier Nine', 'Ann Lee', '\fFor Tom', '\fNothing burns like cold.', '— Ada Lane', '# Gate', '~', '# Wall', '~'),
    ['Gate', 'Wall'],
  ],
  [
    'titles that end in an abbreviation',
    book(...['9:40 a.m.', 'Washington, D.C.', 'Noon', '1:15 p.m.'].flatMap((head) => [`\n\n${head}`, '~'])),
    ['9:40 a.m.', 'Washington, D.C.', 'Noon', '1:15 p.m.'],
  ],
  [
    'a foreword that names who wrote it',
    book('Tides', 'by Ann Lee', 'Foreword by Ada Lane', '~', 'Chapter 1', '~', 'Chapter 2', '~'),
    ['Foreword by Ada Lane', 'Chapter 1', 'Chapter 2'],
  ],
  ['no chapter in the author’s name', book('\n\nSalt', '\n\nby Ann Lee', '~', '~', '~', '\n\nTHE END'), ['Salt']],
  [
    'a chapter whose title begins as an author’s line does',
    book('# Gate', '~', '# By Land and Sea', '~'),
    ['Gate', 'By Land and Sea'],
  ],
  [
    'names of chapters, though the story has one of them again and again',
    book(
      ...['Mud', 'SPLASH!', 'Soap', 'Home'].flatMap((name, at) => [`# Chapter ${at + 1}`, name, '~', 'SPLASH!', '~']),
    ),
    ['Chapter 1: Mud', 'Chapter 2: SPLASH!', 'Chapter 3: Soap', 'Chapter 4: Home'],
  ],
  [
    'no speakers of a play',
    book('~', ...Array.from({ length: 6 }, (_, at) => [`\n\n${at % 2 ? 'Hobb' : 'Mrs Pell'}`, '~']).flat()),
    [],
  ],
  [
    'a single part that is set apart like the chapters',
    book('Tides', 'Ann Lee', '\n\nPart One', '\n\nChapter 1', '~', '\n\nChapter 2', '~'),
    ['[Part One]', 'Chapter 1', 'Chapter 2'],
  ],
  [
    'headings right above an indented text, where no line is empty',
    ['Chapter 1', 'Chapter 2']
      .map((head) => `${head}\n${`    ${'It went on and '.repeat(4)}\non.\n`.repeat(3)}`)
      .join('\n'),
    ['Chapter 1', 'Chapter 2'],
  ],
  [
    'chapters in capitals that nothing sets apart, but no sign that the story tells of',
    book(...['NOW', 'THEN', 'NOW', '1968'].flatMap((head) => [head, '~', '~'])),
    ['NOW', 'THEN', 'NOW', '1968'],
  ],
  [
    'no sections of a titled page',
    book('# Doors', '~', ...['Open', 'Shut', 'Ajar'].flatMap((head) => [`## ${head}`, '~'])),
    [],
  ],
  [
    'chapters one level below the book’s title page',
    book('# Doors', 'A Novel', 'by Ann Lee', ...['Open', 'Shut', 'Ajar'].flatMap((head) => [`## ${head}`, '~'])),
    ['Open', 'Shut', 'Ajar'],
  ],
  ...[
    ['For Tom, who never slept.'],
    ['“Cold burns.”', '— Ada Lane'],
    ['© 2026 Ann Lee', 'This is a work of fiction.'],
  ].map((front): [string, string, string[]] => [
    `chapters one level below a title page with ${front[0]}`,
    book('# Doors', 'by Ann Lee', ...front, ...['Open', 'Shut', 'Ajar'].flatMap((head) => [`## ${head}`, '~'])),
    ['Open', 'Shut', 'Ajar'],
  ]),
  [
    'chapters whose short sections begin right below, where the title of the book is a heading, too',
    book(
      ...['# Doors', 'by Ann Lee'],
      ...['Open', 'Shut', 'Ajar'].flatMap((head) => [
        `# ${head}`,
        '## Day',
        RAINED,
        RAINED,
        `## ${head} Late`,
        RAINED,
        RAINED,
      ]),
    ),
    ['Open', 'Shut', 'Ajar'],
  ],
  [
    'the poems of parts, which are as short',
    book(
      ...['Sea', 'Land'].flatMap((part) => [
        `# ${part}`,
        ...POEMS.flatMap((name) => [`## ${name} on ${part}`, RAINED, RAINED]),
      ]),
    ),
    ['Sea', 'Land'].flatMap((part) => [`[${part}]`, ...POEMS.map((name) => `${name} on ${part}`)]),
  ],
  [
    'more chapters than a book has parts, each with its place right below',
    book(...Array.from('ABCDEF', (head) => [`# ${head} Road`, `## ${head} Town`, ...Array(20).fill(RAINED)]).flat()),
    Array.from('ABCDEF', (head) => `${head} Road`),
  ],
  ['no speakers', book(...Array(4).fill(['ANN', '~', 'TOM', '~']).flat()), []],
  [
    'names of parts, where chapters have none',
    book(
      ...[
        'Part One',
        'Salt',
        'Chapter 1',
        '~',
        'Chapter 2',
        '~',
        'Part Two',
        'Ash',
        'Chapter 3',
        '~',
        'Chapter 4',
        '~',
      ],
    ),
    ['[Part One: Salt]', 'Chapter 1', 'Chapter 2', '[Part Two: Ash]', 'Chapter 3', 'Chapter 4'],
  ],
  [
    'titles that nothing sets apart below a title page, but no signs in capitals',
    book(
      'The Tides',
      'by Ann Lee',
      ...['Salt', 'The Long Way Back', 'Ash', 'Rain'].flatMap((n) => [n, '~', 'OPEN', '~']),
    ),
    ['Salt', 'The Long Way Back', 'Ash', 'Rain'],
  ],
  [
    'no lines of verse that are typed one by one',
    book(
      ...['We', 'They', 'You', 'I'].flatMap((who) => [
        `${who} came to the shore`,
        'And slept.',
        'Nobody,',
        'Not one,',
        'Spoke.',
      ]),
    ),
    [],
  ],
  [
    'no signs in a signed story',
    book(
      'Tides',
      'by Ann Lee',
      '~',
      ...['OPEN', 'Tom Lee', 'CLOSED', 'On my way', 'EXIT', 'Ash'].flatMap((sign) => [sign, '~']),
    ),
    [],
  ],
  [
    'no signs in a single chapter',
    book('Chapter 9', '~', ...['OPEN', 'CLOSED', 'EXIT'].flatMap((sign) => [sign, '~'])),
    [],
  ],
  [
    'interludes that nothing sets apart',
    book(...['Chapter 1', 'Interlude', 'Chapter 2', 'Interlude', 'Chapter 3'].flatMap((head) => [head, '~'])),
    ['Chapter 1', 'Interlude', 'Chapter 2', 'Interlude', 'Chapter 3'],
  ],
  [
    'titles that are no more than bold',
    book(
      'Tides',
      'by Ann Lee',
      ...['Salt', 'Who Goes There?', 'Ash'].flatMap((head) => [`**${head}**`, '~', '~', 'Sand']),
    ),
    ['Salt', 'Who Goes There?', 'Ash'],
  ],
  [
    'nothing where a story has signs right above its text',
    book(...['Salt', 'Ash', 'Rain', 'Home'].flatMap((sign) => ['~', `${sign}\nClosed today.`, '~', '~'])),
    [],
  ],
  ['nothing where the story has a sign', book('TIDES', '~', '~', 'CLOSED', '~', 'OPEN', '~', '~'), []],
  [
    'poems that nothing sets apart from their stanzas',
    book(
      ...['Heron', 'What the River Said', 'Salt', 'August'].flatMap((head) => [head, 'a tide\nof stones', 'and\nrain']),
    ),
    ['Heron', 'What the River Said', 'Salt', 'August'],
  ],
  [
    'titles below a bulleted list of them',
    book('# Tides', '## Contents', '- Gate\n- Wall', '## Gate', '~', '## Wall', '~'),
    ['Gate', 'Wall'],
  ],
  [
    'titles below a list of links to them',
    book('# Tides', '## Contents', '- [Gate](#gate)\n- [Wall](#wall)', '## Gate', '~', '## Wall', '~'),
    ['Gate', 'Wall'],
  ],
  [
    'no names in the epigraphs and pictures under the labels',
    book(
      ...[
        '> To be or not to be\n> — Hamlet',
        '<img src="images/a.png" alt="The Boat">',
        '![The Lamp](Lamp.png)',
      ].flatMap((top, at) => [`## Chapter ${at + 1}`, top, '~']),
    ),
    ['Chapter 1', 'Chapter 2', 'Chapter 3'],
  ],
  [
    'named parts with an epigraph',
    book(
      ...['WINTER', 'Ash', 'Rain', 'SPRING', 'Mud'].flatMap((head) => [
        `\n\n${head}`,
        head === head.toUpperCase() ? 'Nothing burns like cold.' : 'It went on. '.repeat(40),
      ]),
    ),
    ['[WINTER]', 'Ash', 'Rain', '[SPRING]', 'Mud'],
  ],
  [
    'short chapters between long ones, which are no parts',
    book(
      ...['Ash', 'Rain', 'Salt', 'Mud'].flatMap((head, at) => [`\n\n${head}`, 'It went on. '.repeat(at % 2 ? 40 : 3)]),
    ),
    ['Ash', 'Rain', 'Salt', 'Mud'],
  ],
  [
    'titles above a paragraph that ends in another full stop',
    ['港', '最後のバス', '雨']
      .map((head) => `\n\n\n${head}\n\n彼女は答えなかった。${`\n${'外では雨が降っていた。'.repeat(5)}`.repeat(6)}`)
      .join(''),
    ['港', '最後のバス', '雨'],
  ],
  [
    'numbered chapters, not the sections in them that are set apart as much',
    book(...[1, 2, 3].flatMap((n) => [`\n\n${n} Soil`, '~', `\n\n${n}.1 Uses`, '~', `\n\n${n}.2 Faults`, '~'])),
    ['1 Soil', '2 Soil', '3 Soil'],
  ],
  [
    'chapters of a paper, not their sections, which nothing sets apart',
    book(...['1 Soil', '1.1 Uses', '2 Rain', '2.1 Uses', '3 Seed', '4 Ends'].flatMap((head) => [head, '~', '~'])),
    ['1 Soil', '2 Rain', '3 Seed', '4 Ends'],
  ],
  [
    'chapters, not the numbered steps in them that are marked less',
    book(
      ...['# Soil', '# Seed', '# Rain', '# Salt'].flatMap((head) => [head, '~', '## Step 1', '~', '## Step 2', '~']),
    ),
    ['Soil', 'Seed', 'Rain', 'Salt'],
  ],
  [
    'parts whose names stand below their labels, and are marked as much',
    book('# Part One', '# Ebb', '# Chapter 1', '~', '# Part Two', '# Flood', '# Chapter 2', '~'),
    ['[Part One: Ebb]', 'Chapter 1', '[Part Two: Flood]', 'Chapter 2'],
  ],
  [
    'no part in the title page above a prologue',
    book(
      'Tides',
      ...['by Ann Lee', 'Prologue', '~', 'Part One', 'Gate', '~', 'Part Two', 'Wall', '~'].map((line) =>
        line === '~' ? line : `\n\n${line}`,
      ),
    ),
    ['Prologue', '[Part One]', 'Gate', '[Part Two]', 'Wall'],
  ],
  [
    'what has no heading below a contents list',
    book(
      'Tides',
      'Contents',
      'Chapter 1 ... 7\nChapter 2 ... 9',
      'It went on. '.repeat(40),
      'Chapter 1',
      '~',
      'Chapter 2',
      '~',
    ),
    ['Opening', 'Chapter 1', 'Chapter 2'],
  ],
  [
    'what has no heading below a long copyright page',
    book(
      'Tides',
      ...['© Ann Lee', 'Dear reader,'].map((top) => `\f${top}\n\n${'It went on. '.repeat(40)}`),
      '# Chapter 1',
      '~',
      '# Chapter 2',
      '~',
    ),
    ['Opening', 'Chapter 1', 'Chapter 2'],
  ],
  [
    'a part that begins with a prologue',
    book('# Ebb', '## Prologue', '~', '## Gate', '~', '# Flood', '## Wall', '~'),
    ['[Ebb]', 'Prologue', 'Gate', '[Flood]', 'Wall'],
  ],
  [
    'what has no heading and stands on the copyright page',
    book('Tides', '© Ann Lee', 'It went on. '.repeat(300), '# Chapter 1', '~', '# Chapter 2', '~'),
    ['Tides', 'Chapter 1', 'Chapter 2'],
  ],
  [
    'no chapter in an epigraph that says so',
    book('# Epigraph', 'All things flow.\nNobody knows\nwhere to.\n— Ann Lee', '# Chapter 1', '~', '# Chapter 2', '~'),
    ['Chapter 1', 'Chapter 2'],
  ],
  [
    'no title in somebody’s words at the top',
    book('“Run!”', 'It went on. '.repeat(40), '# Chapter 1', '~', '# Chapter 2', '~'),
    ['Opening', 'Chapter 1', 'Chapter 2'],
  ],
  [
    'no titles in the places that open scenes, which are set apart as chapters are',
    book(...[1, 2, 3].flatMap((n) => [`\n\nChapter ${n}`, '~', `\n\n${n === 2 ? 'Hull' : 'She left.'}`, '~'])),
    ['Chapter 1', 'Chapter 2', 'Chapter 3'],
  ],
  [
    'numbered titles with as much room below as above',
    book(...['1. Gate', '2. Wall', '3. Salt'].flatMap((head) => [`\n\n${head}`, '\n\nIt went on.', '~', '~'])),
    ['1. Gate', '2. Wall', '3. Salt'],
  ],
  [
    'titles in capitals, not the many lines between them that have no stop',
    book(...['GATE', 'WALL', 'SALT', 'RAIN'].flatMap((head) => [head, '~', 'Later that night', '~', 'No dogs', '~'])),
    ['GATE', 'WALL', 'SALT', 'RAIN'],
  ],
  [
    'nothing in a story whose only heading is its title',
    book(
      '# My week on the boat',
      ...['No dogs', 'Fresh eels', 'Mind the step', 'Closed'].flatMap((s) => ['~', s]),
      '~',
    ),
    [],
  ],
  [
    'no headings of notes that are sorted by chapter, and set apart as the chapters are',
    book(
      ...['Salt', 'Ash', 'Rain'].flatMap((head) => [`\f${head}`, 'It went on. '.repeat(40)]),
      ...['\fNotes', '\fChapter 1', '~', '\fChapter 2', '~'],
    ),
    ['Salt', 'Ash', 'Rain', 'Notes'],
  ],
  [
    'no titles in the first words of pages, of which few are short',
    book('Tides', ...Array(5).fill('\fIt went on.'), '\f“Yes, sir.”', '~', '\f“No, sir.”', '~'),
    [],
  ],
  ...['Chapter 1, Chapter 2, Notes', 'Salt, Ash, Notes'].map((heads): [string, string, string[]] => [
    `${heads}, but no headings of notes that are sorted by chapter`,
    book(
      ...heads.split(', ').flatMap((head) => [`\n\n${head}`, 'It went on. '.repeat(40)]),
      ...['Chapter 1', '~', 'Chapter 2', '~'],
    ),
    heads.split(', '),
  ]),
  [
    'units, not their answers',
    book(
      ...['Unit 1', 'Unit 2', 'Answers'].flatMap((head) => [`\n\n${head}`, 'It went on. '.repeat(40)]),
      ...['Unit 1', '~', 'Unit 2', '~'],
    ),
    ['Unit 1', 'Unit 2', 'Answers'],
  ],
  [
    'a preface of two pages',
    book(
      '# To Tom',
      ...['', '\f'].map((page) => page + 'It went on. '.repeat(40)),
      '# Chapter 1',
      '~',
      '# Chapter 2',
      '~',
    ),
    ['To Tom', 'Chapter 1', 'Chapter 2'],
  ],
  [
    'what stands below the last chapter',
    book(
      ...['Chapter 1', 'Chapter 2', 'Chapter 3', 'Notes', 'Thanks', 'The Author'].flatMap((head) => [
        `\n\n${head}`,
        '~',
      ]),
    ),
    ['Chapter 1', 'Chapter 2', 'Chapter 3', 'Notes', 'Thanks', 'The Author'],
  ],
  [
    'thanks and an author’s page below the chapters, which nothing sets apart',
    book(...['Chapter 1', 'Chapter 2', 'Acknowledgments', 'About the Author'].flatMap((head) => [head, '~'])),
    ['Chapter 1', 'Chapter 2', 'Acknowledgments', 'About the Author'],
  ],
  [
    'what stands below the last of a few chapters, with parts between them',
    book(...['# Part One', '# 1. Gate', '~', '# Part Two', '# 2. Wall', '~', '# Epilogue', '~', '# Glossary', '~']),
    ['[Part One]', '1. Gate', '[Part Two]', '2. Wall', 'Epilogue', 'Glossary'],
  ],
  [
    'chapters, not the numbered scenes in some that are set apart as much',
    book(
      ...[1, 2, 3, 4, 5].flatMap((n) => [
        `\n\nChapter ${n}`,
        '~',
        ...(n < 3 ? ['\n\n1', '~', '\n\n2', '~', '\n\n3', '~'] : []),
      ]),
    ),
    ['Chapter 1', 'Chapter 2', 'Chapter 3', 'Chapter 4', 'Chapter 5'],
  ],
  [
    'stories, not the second section of one',
    book(...['Salt', 'Ash', 'II', 'Rain', 'Gate', 'Ebb'].flatMap((head) => [`\n\n${head}`, '~', '~'])),
    ['Salt', 'Ash', 'Rain', 'Gate', 'Ebb'],
  ],
  [
    'the chapters of a textbook, though its contents list the sections, too',
    book(
      'Contents',
      'Chapter 1: Soil\n1.1 Terms\n1.2 Uses\nChapter 2: Rain\n2.1 Terms',
      ...['Chapter 1: Soil', '1.1 Terms', '1.2 Uses', 'Chapter 2: Rain', '2.1 Terms'].flatMap((head) => [
        `\n\n${head}`,
        '~',
      ]),
    ),
    ['Chapter 1: Soil', 'Chapter 2: Rain'],
  ],
  [
    'the acts of a play, and its cast, but not the scenes that are set apart as much',
    book(
      ...['TIDES\nby Ann Lee', '\n\nCast', 'Ruth', 'Avi', 'Dan'],
      ...['One', 'Two', 'Three'].flatMap((act) => [`\n\nAct ${act}`, '~', '\n\nNight', '~', '\n\nDay', '~']),
    ),
    ['Cast', 'Act One', 'Act Two', 'Act Three'],
  ],
  ['nothing in a story with scenes', book('Salt\nby Ann Lee', '~', '\n\n“No!”', '~', '\n\nShe left.', '~'), []],
])('finds %s', (_, text, found) => {
  // The whole list must match in order, so a title too many fails as surely as one that is
  // missing, and an empty list means no pages at all. Take ANN and TOM, who alternate for eight
  // heads with one paragraph below each: 2 different labels, doubled, are fewer than 8, and 7
  // heads have another head two paragraphs on, which doubled is more than 8. Both conditions of
  // areSpeakers hold, so such heads are refused. In NOW, THEN, NOW, 1968 two paragraphs follow
  // each head, so no head has another two paragraphs on.
  expect(titles(text)).toEqual(found)
})

// Covers what happens to text above the first chapter that has no heading: a short dedication
// stays in the front matter, while a letter of several hundred characters becomes a page. The
// letter stands between two things that must stay in front, so this also shows that a piece can be
// taken out of the middle.
test('above the first chapter, what is longer than a title page is a page of the book', () => {
  // The sentence with its space has 33 characters, so twenty of them make a paragraph of 660. That
  // length is what sets the letter apart from the lines of a title page around it.
  const story = 'The tide came in over the flats. '.repeat(20)
  // The blocks that start with "\n\n" are set apart by three empty lines: the dedication, the
  // salutation of the letter and the contents list. The salutation and the long paragraph have the
  // usual single empty line between them, so they read as one piece.
  const text = book(
    'TIDES\nby Ann Lee',
    '\n\nFor Tom',
    '\n\nDear reader,',
    story,
    '\n\nContents',
    'Chapter 1 ..... 7\nChapter 2 ..... 9',
  )
  // The four line breaks put the same gap above "Chapter 1" that the leading "\n\n" puts above
  // "Chapter 2". Both headings are therefore set apart alike, and the contents list above names
  // them, too.
  const { front, pages } = splitBook(`${text}\n\n\n\n${book('Chapter 1', '~', '\n\nChapter 2', '~')}`)
  // The letter is gone, and what stood on both sides of it is joined with a single wide gap of
  // four line breaks, not two of them in a row. The contents list stays in front although it came
  // after the letter. Gaps inside the front matter are kept as they were typed, and it ends in one
  // line break.
  expect(front).toBe('TIDES\nby Ann Lee\n\n\n\nFor Tom\n\n\n\nContents\n\nChapter 1 ..... 7\nChapter 2 ..... 9\n')
  // Twelve characters are just enough to tell the pages apart: "Dear reader," has twelve, and so
  // has "# Chapter 1" with its line break. The title "Opening" is given to a page without a
  // heading and is not written into its text, whereas the chapters begin with a Markdown heading
  // that the manuscript did not have.
  expect(pages.map(({ title, text }) => [title, text.slice(0, 12)])).toEqual([
    ['Opening', 'Dear reader,'],
    ['Chapter 1', '# Chapter 1\n'],
    ['Chapter 2', '# Chapter 2\n'],
  ])
})

// An introduction without a heading is long enough to be a page of the book, and a page that
// follows it could be taken for more of the same. Here the form feed above the short quotation has
// to end the introduction.
test('an epigraph on a page of its own is no part of the introduction above it', () => {
  // The first piece has 13 characters, and padEnd repeats the filler until there are 500. The last
  // repetition is cut off after "It went", so the paragraph ends without a full stop. The form
  // feed stands at its very start and is not repeated, which keeps the introduction on one page.
  const introduction = '\fIt went on. '.padEnd(500, 'It went on. ')
  // The introduction, the epigraph and both chapters each start a page of their own. The epigraph
  // has neither quotation marks nor a name below it, so its page and its shortness are all there
  // is to go by.
  const { front } = splitBook(book('Tides', introduction, '\fAll things flow.', '\fChapter 1', '~', '\fChapter 2', '~'))
  // Looks for the sentence instead of comparing the whole front matter, so the case does not
  // settle how the title and the gaps around it are kept. Were the epigraph counted as part of the
  // introduction, it would move into that page and be missing here.
  expect(front).toContain('All things flow.')
})

// Some books have their contents at the back. Without a rule for it, such a list would be taken
// for the end of the last chapter, since no further chapter starts below it.
test('a contents list below the last chapter is no part of it', () => {
  // Gives two blocks for each name, the heading and then its text, six in all. The text is trimmed
  // because the same string is used again in the expected page below, where a space left at its
  // end would stand before the line break.
  const chapters = ['Salz', 'Die Nacht', 'Regen'].flatMap((head) => [`\n\n${head}`, 'It went on. '.repeat(20).trim()])
  // The list has the same wide gap above it as the chapters have, so its heading "Inhalt" looks
  // just like one of theirs. The lines below it, which name the chapters with page numbers, are
  // what marks it as a contents list.
  const { front, pages } = splitBook(book(...chapters, '\n\nInhalt', 'Salz 3\nDie Nacht 9\nRegen 12'))
  // Nothing stands above the first chapter here, so the front matter consists of the list alone,
  // moved there from the end of the book. Its heading goes with it, and so does the empty line
  // below that.
  expect(front).toBe('Inhalt\n\nSalz 3\nDie Nacht 9\nRegen 12\n')
  // The last item of `chapters` is the text of "Regen", not its heading, as each chapter gave two
  // blocks. The comparison is exact: after the text comes one line break and nothing of the list,
  // and the three empty lines above "Inhalt" are gone as well.
  expect(pages.at(-1)?.text).toBe(`# Regen\n\n${chapters.at(-1)}\n`)
})

// The first paragraph of a manuscript is where a title would stand, so it is the one at risk of
// being taken for front matter. A sentence of story there has to stay with the paragraphs that
// follow it.
test('a story that begins above the first heading keeps its first paragraph', () => {
  // With 81 characters and a full stop, this is longer than a usual title, but short enough for a
  // single line. Nine of them make an opening of 729 characters, not counting the empty lines.
  const story = 'The tide came in over the flats, and nobody on the quay was there to see it turn.'
  // The numbered chapters begin with 2, as in a draft whose first chapter was never given a
  // heading. That first chapter is then the page without a heading, and it comes first in the
  // list.
  const [opening] = splitBook(book(...Array(9).fill(story), 'Chapter 2', '~', 'Chapter 3', '~')).pages
  // Paragraphs are counted by splitting at empty lines. Eight would mean that the first one was
  // lost to the front matter, and ten that a heading was put above the story. The single line
  // break at the end of the page adds none, because the split needs two.
  expect(opening?.text.split('\n\n')).toHaveLength(9)
})

// The same small manuscript is tried with three words. "Step" and even "Part" count as sections
// when they stand one level below the title, while "Chapter" names the chapters of the book
// whatever its level. The two placeholders in the name are filled with the word and the expected
// answer, in this order.
test.each([
  ['Step', true],
  ['Part', true],
  ['Chapter', false],
])('whether "%s 1" below a title heads a section: %s', (word, is) => {
  // Reads the flag that splitBook returns beside the pages. The two numbered headings have the
  // same level and the same text below them in each case, so the word in front of the number is
  // the one thing that can change the answer.
  expect(splitBook(book('# Tides', `## ${word} 1`, '~', `## ${word} 2`, '~')).subheadings).toBe(is)
})

// Guards against work that grows with the square of the length. The text has 60,000 lines that are
// not empty; comparing each with each would take 3.6 billion steps, while one or a few passes over
// them end quickly.
test('a long list below a story is no trouble', () => {
  // Two shapes are joined: 30,000 separate paragraphs, then 30,000 lines without an empty one
  // between them, about 660,000 characters together. Each line of the list starts with the same
  // "1.", so the numbers never count up and cannot be taken for chapters.
  const text = `${'It went on.\n\n'.repeat(30_000)}${'1. Salt.\n'.repeat(30_000)}`
  // This clock counts in milliseconds and does not jump when the system time is set. It is read
  // after the text has been built, so that building it is not part of what is measured.
  const begun = performance.now()
  // The call has to stand between the two readings of the clock, as the work is done here. It also
  // checks the answer: a quick result would be worth nothing if the list were cut into chapters.
  expect(titles(text)).toEqual([])
  // Half a second. Anything quadratic takes a minute.
  expect(performance.now() - begun).toBeLessThan(20_000)
})

// The four entries name the same chapter, with the page number after a row of dots, a tab, a
// single space or an ellipsis. The last is in capitals, though the heading in the book is not, so
// letters have to match whatever their case. The placeholder prints each entry as JSON, which
// makes the tab visible as "\t".
test.each(['Gate ........ 1', 'Gate\t1', 'Gate 1', 'GATE … 12'])(
  '%j is found when a contents list is pasted',
  (entry) => {
    // The pasted list also stands in the book, where its lines must not be taken for the headings
    // themselves. “Gate?” is the same word said aloud, and has to be passed over. "Room 9 19" is
    // the hard entry: the title itself ends in a number, so just the last number, 19, may be
    // removed as the page.
    const text = book(`${entry}\nRoom 9 19`, 'Gate', '~', '“Gate?”', '~', 'Room 9', '~')
    // One item for each line of the list, still with its page number. Removing the numbers is left
    // to the code that is tested, not done here.
    const pasted = [entry, 'Room 9 19']
    // Both functions get the same text and entries, and their answers are compared together: two
    // titles found, written as in the book, and none missing. If they cleaned the entries in
    // different ways, a chapter could be found by one and reported as missing by the other.
    expect([titles(text, pasted), missingHeadings(text, pasted)]).toEqual([['Gate', 'Room 9'], []])
  },
)

// A pasted list takes the place of the usual search and does not add to it. The reader learns
// which entries had no match, so an entry that cannot be found must show up there instead of being
// dropped without a word.
test('pasted headings are all that is looked for, and those not found are named', () => {
  // Two labelled chapters are there as bait: the usual search would find them, so they show
  // whether it still runs. The heading that is wanted is in small letters and ends in a mark, and
  // "The End" is the last line, with no text below it.
  const text = book('Chapter 1', '~', 'the gate!', '~', 'Chapter 2', '~', 'The End')
  // The title comes out as the book writes it, "the gate!", not as it was pasted, and an entry of
  // blanks is ignored. With "Nowhere" the result is empty, although Chapter 1 and Chapter 2 are in
  // the text: there is no falling back to them.
  expect([titles(text, ['The Gate', ' ']), titles(text, ['Nowhere'])]).toEqual([['the gate!'], []])
  // An empty entry is not reported, and the missing ones keep the order in which they were pasted.
  // "The End" is among them although the words are in the text, so it is not enough for a line to
  // match: here nothing stands below it that it could head.
  expect(missingHeadings(text, ['The Gate', 'Nowhere', '', 'The End'])).toEqual(['Nowhere', 'The End'])
})

// Looking through the whole text again for each heading would mean 10,000 headings times 30,001
// blocks, some 300 million comparisons. The size makes such a search show, and the check below
// makes sure that none of the headings is lost on the way.
test('a contents list of thousands is searched in one go', () => {
  // Runs from "Tale 0 told" to "Tale 9999 told", so no title comes twice. The number stands in the
  // middle, where it is neither a number before a title nor a page number at the end of an entry.
  const headings = Array.from({ length: 10_000 }, (_, n) => `Tale ${n} told`)
  // Each heading comes twice, first in the list and then above its paragraph: 1 block for
  // "Contents", 10,000 for the list and 20,000 for the chapters. In the list each entry is a
  // paragraph of its own and has no page number, so it looks just like the heading it names.
  const text = book('Contents', ...headings, ...headings.flatMap((heading) => [heading, '~']))
  // The first search has nothing but the list in the book to go by, while the second is handed the
  // headings. Equality with `headings` also means that each is found once and in order, and that
  // the entries of the list did not become chapters of their own.
  expect([titles(text), missingHeadings(text, headings)]).toEqual([headings, []])
})

// A heading may be spread over several lines with something between them. The cut has to put one
// heading in the place of the label and the name, and keep whatever stood between.
test('cutting replaces the lines of a heading and nothing else', () => {
  // "Chapter 1" and "The Storm" become one Markdown heading, and the comment that stood between
  // them moves right below it. The empty blocks make wider gaps at the top and above "Chapter 2";
  // none of that space is left in the front matter or the pages. Other fields of a page, such as
  // its title, are not compared, but there must be exactly two pages.
  expect(splitBook(book('', 'Tides', 'Chapter 1', '<!-- a -->', 'The Storm', '~', '', 'Chapter 2', '~'))).toMatchObject(
    {
      front: 'Tides\n',
      pages: [
        { text: '# Chapter 1: The Storm\n<!-- a -->\n\nIt went on.\n' },
        { text: '# Chapter 2\n\nIt went on.\n' },
      ],
    },
  )
})

// The same kind of mark can mean two things: between paragraphs it separates scenes, but right
// above the next chapter it merely divides the chapters and would leave a break with nothing after
// it. A row of underscores is text, a line to be filled in by hand, and is not dropped.
test('a rule between two chapters is no scene break, but a line to write on stays', () => {
  // Four marks in four places: "* * *" between two paragraphs of a chapter, "---" and "____" each
  // right above a heading, and "***" at the end of the book. Each has an empty line above it,
  // which matters for "---": right below a line of text, Markdown would read it as marking a
  // heading.
  const text = book('# Ebb', '~', '* * *', '~', '---', '# Flood', '~', '____', '# Slack', '~', '***')
  // Just the "---" above "Flood" is gone, along with the empty line around it. The "____" stays
  // although it stands in the same kind of place, and so does the last "***", as there is no
  // chapter below it that it could divide from this one. The scene break inside "Ebb" is kept as
  // typed.
  expect(splitBook(text).pages.map(({ text }) => text)).toEqual([
    '# Ebb\n\nIt went on.\n\n* * *\n\nIt went on.\n',
    '# Flood\n\nIt went on.\n\n____\n',
    '# Slack\n\nIt went on.\n\n***\n',
  ])
})

// The first five titles have a number, and the expected fields tell how it was written: after a
// word such as "Chapter", spelled out, or in Roman numerals. "One Hundred and Two" gives 102, and
// the rest is "Snow" without the colon. The other seven give undefined: "Twelve Angry Men" and
// "3:10 to Town" merely begin with a number, "iv" is not in capitals, and "Letter One" has another
// word than "Chapter". The second item is typed as unknown so that objects and undefined fit in
// one table.
test.each<readonly [string, unknown]>([
  ['Chapter Twenty-One', { value: 21, rest: '', word: true, spelled: true, roman: false }],
  ['Chapter One Hundred and Two: Snow', { value: 102, rest: 'Snow', word: true, spelled: true, roman: false }],
  ['IV. The Storm', { value: 4, rest: 'The Storm', word: false, spelled: false, roman: true }],
  ['3 — Calm', { value: 3, rest: 'Calm', word: false, spelled: false, roman: false }],
  ['12', { value: 12, rest: '', word: false, spelled: false, roman: false }],
  ...['Twelve Angry Men', 'Two-Faced', '3:10 to Town', 'L.A. Nights', 'iv', 'Letter One', 'Chapter the First'].map(
    (title) => [title, undefined] as const,
  ),
])('the number typed into %j', (title, number) => {
  // Compares all five fields at once, so a right value with a wrong flag fails, too. Where
  // undefined is expected, an object without a number would not do.
  expect(headingNumber(title)).toEqual(number)
})

// Each row names the function to try and the files or folders in the order a reader should get.
// Plain sorting by letters would fail in several places: "Part Three" would come before "Part
// Two", "Book_IX" before "Book_V", and "A10" before "a2". A title page comes first even from a
// folder called "z", and a preface or an afterword is placed by what it is, in German as well. The
// placeholder in the name is the number of the row, as a function would not print well.
test.each([
  [
    draftOrder,
    [
      'z/Title_Page.md',
      'Copyright.txt',
      'Prologue.md',
      'Chapter 1.md',
      'Chapter Two.md',
      '10 End.md',
      'a2.md',
      'A10.md',
      'Epilogue.md',
      'About the Author.md',
    ],
  ],
  [draftOrder, ['Foreword.md', 'Preface.md', 'Introduction.md', 'Prologue.md', 'Salt.md']],
  [draftOrder, ['Vorwort.md', 'Kapitel 1.md', 'Kapitel 2.md', 'Nachwort.md', 'Danksagung.md']],
  [folderOrder, ['Prologue', 'Maps', 'Part One', 'Part Two', 'Part Three', 'Epilogue']],
  [folderOrder, ['Book_IV', 'Book_V', 'Book_IX', 'Book_10']],
])('reading order %#', (order, names) => {
  // The names go in backwards, so each pair starts in the wrong order and a function that returned
  // its input would fail. toReversed makes a copy; reversing in place would turn the expected list
  // around as well, and the comparison would no longer mean anything.
  expect(order(names.toReversed())).toEqual(names)
})

// Each row pairs the text above the first chapter with the details to be read from it. Addresses,
// telephone numbers, word counts and draft notes have to be passed over, and a detail that cannot
// be told is left out. "The Salt Road", "Leo Stamm", "For Ruth" gives no author, because nothing
// marks the bare name as one; with a postal address below the name, or with "by" before it, the
// author is given. An empty object is a valid answer, for instance for a list of other books or
// for praise.
test.each([
  [
    '# Tides\nA Novel\nby Ann Lee\n\nFor Tom',
    { title: 'Tides', subtitle: 'A Novel', author: 'Ann Lee', dedication: 'For Tom' },
  ],
  [
    'The Project Gutenberg eBook\n[Picture]\nTides\nBY\nAnn Lee\nContents\nTo Sea',
    { title: 'Tides', author: 'Ann Lee' },
  ],
  [
    'Ann Lee\n12 Quay Road, Hull\nann@lee.example\n82,000 words\n# TIDES\nA Novel\nby Ann Lee',
    { title: 'TIDES', subtitle: 'A Novel', author: 'Ann Lee' },
  ],
  [
    'Ann Lee about 82,000 words\n\nHull HU1 2AB\n\n+44 1482 555013\n\nTides\n\nA Novel\n\nby\n\nAnn Lee',
    { title: 'Tides', subtitle: 'A Novel', author: 'Ann Lee' },
  ],
  ['Ann Lee\n\nann@lee.example\n\nWord count: 82,000\n\nTides\n\nAnn Lee', { title: 'Tides', author: 'Ann Lee' }],
  ['Ann Lee\n\n12 Quay Road\n\nHull\n\nTides\n\nby Ann Lee', { title: 'Tides', author: 'Ann Lee' }],
  ['Ann Lee\n\n01482 555013\n\nAgent: Jon Reed\n\nTides', { title: 'Tides', author: 'Ann Lee' }],
  ['The Salt Road\n\nAnn Lee\n\n12 Quay Road\n\n01482 555013', { title: 'The Salt Road', author: 'Ann Lee' }],
  [
    'Ann Lee\n\n01482 555013\n\nTides\n\nA Novel\n\n(approx. 82,000 words)',
    { title: 'Tides', subtitle: 'A Novel', author: 'Ann Lee' },
  ],
  ['Ann Lee\n\nThe Salt Road\n\nA Novel', { title: 'The Salt Road', subtitle: 'A Novel', author: 'Ann Lee' }],
  [
    'Salt Road\n\nLiterary fiction, 82,000 words\n\nAnn Lee\n\nann@lee.example',
    { title: 'Salt Road', author: 'Ann Lee' },
  ],
  ['Ann Lee\n\n12 Quay Road\n\nann@lee.example', { author: 'Ann Lee' }],
  // Years and an ISBN are no telephone numbers.
  ['Salt Road\n\nPoems 2019-2023\n\nAnn Lee', { title: 'Salt Road', subtitle: 'Poems 2019-2023', author: 'Ann Lee' }],
  ['Winter Light\n\nISBN 978-1-4028-9462-6', { title: 'Winter Light' }],
  ['Salt Road\n\n82,000 words\n\nAnn Lee\n\nann@lee.example', { title: 'Salt Road', author: 'Ann Lee' }],
  ['Salt Road\n\nA Novel\n\n82,000 words', { title: 'Salt Road', subtitle: 'A Novel' }],
  ['% Tides\n% Ann Lee\n% May 2026', { title: 'Tides' }],
  ['#draft #novel\n\nTitle: Tides\nAuthor: Ann Lee', { title: 'Tides', author: 'Ann Lee' }],
  ['Tides\n\nA Memoir\n\nBy Ann Lee', { title: 'Tides', subtitle: 'A Memoir', author: 'Ann Lee' }],
  ['Tides\n\nBy: Ann Lee', { title: 'Tides', author: 'Ann Lee' }],
  ['Tides\n\nwords and pictures by\n\nAnn Lee', { title: 'Tides', author: 'Ann Lee' }],
  ['Tales by Moonlight\n\nWritten by Ann Lee', { title: 'Tales by Moonlight', author: 'Ann Lee' }],
  [
    'The Salt Road\n\nThree winters among the fishermen of the Icelandic east\n\nAnn de la Cruz',
    {
      title: 'The Salt Road',
      subtitle: 'Three winters among the fishermen of the Icelandic east',
      author: 'Ann de la Cruz',
    },
  ],
  ['The Salt Road\n\nA Novel of Iceland\n\nFirst Draft', { title: 'The Salt Road' }],
  [
    'The Salt Road\n\nFive Winters\n\nLeo Stamm\n\nLane Press\n\nMay 2026',
    { title: 'The Salt Road', subtitle: 'Five Winters', author: 'Leo Stamm' },
  ],
  ['The Salt Road\n\nLeo Stamm\n\nFor Ruth', { title: 'The Salt Road', dedication: 'For Ruth' }],
  ['Also by Ann Lee\n\nThe Salt Road', {}],
  [
    'Jette Krahn\n\nDer Leuchtturm\n\nKriminalroman\n\nFür Tom',
    { title: 'Der Leuchtturm', subtitle: 'Kriminalroman', author: 'Jette Krahn', dedication: 'Für Tom' },
  ],
  ['Luc Armand\n\nLes Marais\n\nnouvelles', { title: 'Les Marais', subtitle: 'nouvelles', author: 'Luc Armand' }],
  [
    '---\ntitle: "Tides"\nauthor: Ann Lee\n---\n\nFor Tom',
    { title: 'Tides', author: 'Ann Lee', dedication: 'For Tom' },
  ],
  ['Der Leuchtturm\n\nvon Jette Krahn', { title: 'Der Leuchtturm', author: 'Jette Krahn' }],
  ['For Tom\n\n“Nothing burns like cold.”', { dedication: 'For Tom\n“Nothing burns like cold.”' }],
  [
    '# Tides\n\n— A Novel\n\nby Ann Lee\n\nFor Tom\n\n“Cold\\\nburns.”\n\n— Ada Lane',
    {
      title: 'Tides',
      subtitle: '— A Novel',
      author: 'Ann Lee',
      dedication: 'For Tom',
      epigraph: '“Cold\nburns.”\n— Ada Lane',
    },
  ],
  [
    '<p style="text-align: center"><strong>Tides</strong></p>\n\n<p style="text-align: center">by Ann Lee</p>',
    { title: 'Tides', author: 'Ann Lee' },
  ],
  ['Tides\n\nAnn Lee\n\n“Cold burns.”\n\n— Ada Lane', { title: 'Tides', epigraph: '“Cold burns.”\n— Ada Lane' }],
  ['Nothing burns like cold\n\n\\- Ada Lane', { epigraph: 'Nothing burns like cold\n- Ada Lane' }],
  [
    '“Nothing burns\nlike cold.”\n\nAda Lane, *Tides*',
    { epigraph: '“Nothing burns\nlike cold.”\n— Ada Lane, *Tides*' },
  ],
  ['*Nothing burns like cold.*\n\nAda Lane', { epigraph: 'Nothing burns like cold.\n— Ada Lane' }],
  ['“Nothing burns like cold.”', { epigraph: '“Nothing burns like cold.”' }],
  ['# “Nothing burns like cold.” —Homer', { epigraph: '“Nothing burns like cold.”\n—Homer' }],
  ['« Le froid brûle. »\n\nHomère', { epigraph: '« Le froid brûle. »\n— Homère' }],
  ['Praise for Ann Lee\n\n“A wonder.” — The Hull Post', {}],
  ['“Who is there?” she asked.', {}],
  ['All rights reserved.\n\nLane Press', {}],
  [
    'For my mother,\nwho kept every letter\n\nNothing burns like cold.',
    { dedication: 'For my mother, who kept every letter\nNothing burns like cold.' },
  ],
  ['For Tom.\n\n“Cold burns.”\n\n— Ada Lane', { dedication: 'For Tom.', epigraph: '“Cold burns.”\n— Ada Lane' }],
  ['This book is for Tom.\n\nHe knows why.', { dedication: 'This book is for Tom.\nHe knows why.' }],
  ['For my mother\n\nAda Lee', { dedication: 'For my mother\nAda Lee' }],
  ['For Tom\n\nCopyright © 2026', { dedication: 'For Tom' }],
  [
    'Tides\n\n© 2026\n\nNo advice. The author and publisher have made every effort\nto ensure that this is true.\n\nto Tom',
    { title: 'Tides', dedication: 'to Tom' },
  ],
  ['For Tom\n\nAnn, a keeper\n\nTom, her son', { dedication: 'For Tom' }],
  [
    'To\\\nTom Lee,\\\nkeeper of *Low Light*\n\n“Ask not\\\nFor whom it burns.”\n\n*Tides*, IV',
    { dedication: 'To Tom Lee, keeper of Low Light', epigraph: '“Ask not\nFor whom it burns.”\n— *Tides*, IV' },
  ],
  ['Tides\n\nby Ann Lee\n\nTo\n\nTom Lee', { title: 'Tides', author: 'Ann Lee', dedication: 'To Tom Lee' }],
  ['To\\\nthe Light\n\nby Ann Lee', { title: 'To', subtitle: 'the Light', author: 'Ann Lee' }],
  ['Ask not\\\nFor whom it burns\n\n— Ada Lane', { epigraph: 'Ask not\nFor whom it burns\n— Ada Lane' }],
  ['Tides\n\nby Ann Lee\n\n“Ask not\\\nFor whom it burns”\n\nTides, 4', { title: 'Tides', author: 'Ann Lee' }],
  [
    'Tides\n\nby Ann Lee\n\n“Tides” is no true story.\n\nFor Tom',
    { title: 'Tides', author: 'Ann Lee', dedication: 'For Tom' },
  ],
  [
    'Tides\n\nDraft 3, May 2026\n\nby Ann Lee\n\nAuthor’s Note\n\nFor years I kept the light.\n\nFor Tom',
    { title: 'Tides', author: 'Ann Lee', dedication: 'For Tom' },
  ],
  [
    'Tides\n\n(working title)\n\nby Ann Lee\n\nIn loving memory of Tom\n\nAcknowledgments\n\nTo Jo, my thanks.',
    { title: 'Tides', author: 'Ann Lee', dedication: 'In loving memory of Tom' },
  ],
  [
    'The Mapmaker\nA Novel\nInes del Mar\nMaps are lies.',
    { title: 'The Mapmaker', subtitle: 'A Novel', author: 'Ines del Mar' },
  ],
  ['Tides\n:author: {{author}}\n:author: **Ann Lee**', { title: 'Tides', author: 'Ann Lee' }],
])('what %j says about the book', (front, info) => {
  // The comparison covers the whole object, so a detail that was guessed and is not in the row
  // makes it fail. A field that is present but undefined counts as absent here, since toEqual does
  // not tell the two apart.
  expect(frontInfo(front)).toEqual(info)
})

// The pages marked true hold little more than a title, a subtitle, a name or a word count. Short
// poems are the ones to keep out: their lines end in a backslash, which is a line break in
// Markdown, and they can be as short as a title page. In the last row "<3" and the later ">" could
// be read as one long tag; with that removed, hardly more than "I" would be left, and the sentence
// would no longer look like prose.
test.each([
  ['# TIDES\n\nby Rosa de la Cruz\n\n82,000 words', true],
  ['# Tides\n\nRosa Delgado', true],
  ['# Tides\n\nThree Winters Among the Fishermen of the Whole Icelandic East\n\nRosa Delgado', true],
  ['# Tides\n\nThe water went out,\\\nand we went after it\\\nas far as the bar.', false],
  ['# Low Water\n\nWe sat\\\nby the river', false],
  ['# Chapter One\n\nby Rosa Delgado', false],
  ['# Tides\n\nI <3 the sea, and all that lives in it, as much as she did. >:(', false],
])('whether %j is a title page: %s', (text, is) => {
  // The second argument is the title the book is known by, and it is the same for each row. The
  // first row has it in capitals and still counts, while the headings "Low Water" and "Chapter
  // One" are not that title.
  expect(isTitlePage(text, 'Tides')).toBe(is)
})

// Combines the details that several files state about the same book. A value that two of them give
// differently is left out, since there is no telling which is right.
test('Book Details count only where they agree', () => {
  // The titles differ by a space at the end and still agree, whereas "Ann" and "Tom" do not. Each
  // of the other keys is in one of the two objects, and the subtitle is a number where text
  // belongs.
  const metas = [
    { title: 'Tides ', author: 'Ann', bookType: 'saga', publicDomain: true },
    { title: 'Tides', author: 'Tom', subtitle: 7, firstPublished: '1901' },
  ]
  // The title comes out without its space, and the author is dropped. "1901" is kept although one
  // object alone has it, so a key that is missing elsewhere is no disagreement. The subtitle 7,
  // the type "saga" and `publicDomain` are also named just once, yet they are left out: being
  // undisputed is not enough for a value to be taken over.
  expect(agreedDetails(metas)).toEqual({ title: 'Tides', firstPublished: '1901' })
})
