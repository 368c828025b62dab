/*
 * Runs the picture functions against temporary books on the real disk and looks at the files they
 * leave behind. Pictures are first copied in from outside, then edited as new copies with recipes,
 * and last looked for in the folder above the book. Many tests also check what was not written,
 * since a refusal must leave the book and its surroundings as they were.
 */
import { existsSync, readdirSync, renameSync, rmSync, symlinkSync, truncateSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { pngHeader } from '../../../../test/support/docx'
import { tempBook } from '../../../../test/support/tempBook'
import { type FileTree, tempFolder, writeFiles } from '../../../../test/support/tempFolder'
import { FOLDER_GONE } from '../../../shared/book/folders'
import type { PictureHome } from '../../../shared/book/pictures/pictures'
import { errorText } from '../../../shared/errors'
import { loadProject } from '../loadProject'
import { bookAbove, checkPictures } from './checkPictures'
import { importCoverFile, importImage } from './importPicture'
import { readPagePicture, savePagePicture } from './pictureEdits'

const NOT_OURS = 'That picture is not one of this book’s.'
/**
 * Twelve bytes, above the least of eight that `savePagePicture` accepts.
 */
const EDITED = Buffer.from('edited bytes')

/**
 * The importers look at the bytes as well as the ending, so a source needs a real header to be let
 * in.
 */
const PNG = pngHeader(9)

/**
 * Each call makes a folder of its own outside the book, so two sources of one name never meet
 * before they are copied.
 */
const source = (name: string, bytes: string | Buffer = PNG) => join(tempFolder({ [name]: bytes }), name)

describe('copying a picture in', () => {
  // A run of characters outside letters, digits, underscore, dot and hyphen becomes one hyphen, so
  // `é` and the space after it give `Caf-photo`. A name in Japanese shrinks to a lone hyphen and
  // falls back to `image`.
  test.each([
    ['Café photo.JPG', 'images', 'images/Caf-photo.jpg', 'Chapters/'],
    ['写真.png', 'illustrations', 'image.png', 'Illustrations/'],
    ['.hidden.png', 'images', 'images/hidden.png', 'Chapters/'],
    ['front.pdf', 'cover', 'Cover/front.pdf', ''],
  ] as const)('%s for %s', async (name, target, path, folder) => {
    const { project, read } = await tempBook()
    // The returned path starts where the target's pages look: at the chapters folder, at the
    // illustrations folder, or for a cover at the book itself. The last column supplies the rest.
    expect(await importImage(project, source(name), target)).toBe(path)
    expect(read(folder + path)).toBe(PNG.toString())
  })

  // Only a drawing has to agree with its ending, so a PNG named `.jpg` passes while SVG text named
  // `.png` does not. Latin-1 turns each character into one byte, which keeps `\xff` as it is.
  test.each([
    ['a JPEG.jpg', '\xff\xd8\xff\xe1', true],
    ['a PNG.jpg', PNG.toString('latin1'), true],
    ['a drawing.svg', '<svg>', true],
    ['a drawing.png', '<svg>', false],
    ['a PNG.svg', PNG.toString('latin1'), false],
    ['a phone’s photo.jpg', '\0\0\0\x24ftypheic\0\0\0\0mif1heic', false],
    ['a letter.png', 'Dear Liv', false],
    ['nothing.png', '', false],
  ])('%s is taken only if a page can show it', async (name, bytes, isTaken) => {
    const { project, root } = await tempBook()
    const file = source(name, Buffer.from(bytes, 'latin1'))
    const outcomes = [importImage(project, file, 'images'), importCoverFile(project, file)]
    expect(await Promise.all(outcomes.map((outcome) => outcome.then(() => '', errorText)))).toEqual(
      isTaken ? ['', ''] : ['Unsupported image type', 'A printed cover is a PDF, JPEG or PNG file'],
    )
    // Two accepted copies add a chapters folder and a cover folder to book.json. A refused source
    // adds nothing, because its bytes are judged before any folder is made.
    expect(readdirSync(root)).toHaveLength(isTaken ? 3 : 1)
  })

  test('nothing is overwritten, in any letter case, also when two arrive at once', async () => {
    const { project, read } = await tempBook({ 'Cover/COVER.pdf': 'first' })
    // The source's name has no usable letter, so both copies ask for `cover`, which COVER.pdf
    // holds in other letters. They take turns in the book, so the second sees the first one's
    // name; which of them gets 2 is left open.
    const paths = await Promise.all([1, 2].map(() => importCoverFile(project, source('表紙.pdf'))))
    expect(paths.toSorted()).toEqual(['Cover/cover-2.pdf', 'Cover/cover-3.pdf'])
    expect(read('Cover/COVER.pdf')).toBe('first')
  })

  test('a wrong type or a missing source leaves the book as it was', async () => {
    const { project, root } = await tempBook()
    await expect(importImage(project, source('a.pdf'), 'images')).rejects.toThrow('Unsupported image type')
    await expect(importCoverFile(project, source('a.txt'))).rejects.toThrow('A printed cover is a PDF')
    // The ending passes here, so the failure comes from reading the file.
    await expect(importImage(project, join(root, 'gone.png'), 'images')).rejects.toThrow('ENOENT')
    expect(readdirSync(root)).toEqual(['book.json'])
  })

  test('a book that was moved away is not made again', async () => {
    const { project, root } = await tempBook()
    renameSync(root, `${root} moved`)
    await expect(importImage(project, source('a.png'), 'images')).rejects.toThrow(FOLDER_GONE)
    await expect(savePagePicture(project, 'images/a.png', EDITED, 'png')).rejects.toThrow(FOLDER_GONE)
    // Making folders along a whole path would bring the old one back, nearly empty.
    expect(existsSync(root)).toBe(false)
  })
})

describe('editing a picture', () => {
  // The text is no JPEG, which does not matter: editing goes by the ending alone.
  const sunset = () => tempBook({ 'Chapters/images/sunset.jpg': 'unedited' })

  // Each save follows the recipe of the copy it is given back to sunset.jpg, so names count up
  // from one stem instead of growing `-edited-edited`. The PNG gets number 3 although no PNG
  // exists yet, since a recipe file is shared by all endings of a stem.
  test('every edit is a new copy of the unedited picture, and opens again with its own settings', async () => {
    const { project, read } = await sunset()
    const first = await savePagePicture(project, 'images/sunset.jpg', EDITED, 'jpg', 'page', { turn: 1 })
    const second = await savePagePicture(project, first, EDITED, 'jpg', 'page', { turn: 2 })
    const third = await savePagePicture(project, second, EDITED, 'png', 'page', { turn: 3 })
    expect([first, second, third]).toEqual([
      'images/sunset-edited.jpg',
      'images/sunset-edited-2.jpg',
      'images/sunset-edited-3.png',
    ])
    expect(read('Chapters/images/sunset-edited.edit.json')).toBe('{"from":"images/sunset.jpg","edit":{"turn":1}}')
    expect(read(`Chapters/${third}`)).toBe('edited bytes')

    // The type is that of the unedited JPEG, although the copy asked for is a PNG.
    expect(await readPagePicture(project, third)).toEqual({
      type: 'image/jpeg',
      from: 'images/sunset.jpg',
      edit: { turn: 3 },
    })
  })

  // In turn: broken JSON, no edit, an original that is gone, a path out of the book, and a sound
  // recipe padded beyond the limit of 5120 bytes.
  test.each([
    '{',
    '{"from":"images/sunset.jpg"}',
    '{"from":"images/gone.jpg","edit":{}}',
    '{"from":"../../secret.jpg","edit":{}}',
    `{"from":"images/sunset.jpg","edit":{}}${' '.repeat(6000)}`,
  ])('with unsound recipe %# the copy itself is edited', async (recipe) => {
    const { project, write, read } = await sunset()
    // The file outside really exists where the fourth recipe points, so it is turned down for its
    // place and not for being absent.
    write({
      '../secret.jpg': 'secret',
      'Chapters/images/a-edited.png': 'copy',
      'Chapters/images/a-edited.edit.json': recipe,
    })
    expect(await readPagePicture(project, 'images/a-edited.png')).toEqual({ type: 'image/png' })
    await savePagePicture(project, 'images/a-edited.png', EDITED, 'png', 'page', {})
    // Without a usable recipe the copy counts as the original. Its stem loses `-edited`, and as
    // `a-edited` is taken, the next name is `a-edited-2`.
    expect(read('Chapters/images/a-edited-2.edit.json')).toMatch('"from":"images/a-edited.png"')
  })

  test('a copy without a recipe does not inherit that of a removed copy', async () => {
    const { project, root } = await sunset()
    const copy = await savePagePicture(project, 'images/sunset.jpg', EDITED, 'jpg', 'page', { turn: 1 })
    // Only the picture goes; its recipe with `turn: 1` stays behind, and the next save gets the
    // same name.
    rmSync(join(root, 'Chapters', copy))
    expect(
      await savePagePicture(project, 'images/sunset.jpg', EDITED, 'jpg', 'page', { tooMuch: 'x'.repeat(6000) }),
    ).toBe(copy)
    // The oversized recipe was not written. Had the old one not been removed, this copy would open
    // with settings that were never applied to it.
    expect(await readPagePicture(project, copy)).toEqual({ type: 'image/jpeg' })
  })

  // The sunset picture exists, but a cover has to lie in the cover folder. The linked path looks
  // like any other inside the book, and only its real path shows that it leads out.
  test.each<[string, PictureHome]>([
    ['images/../../../secret.png', 'page'],
    ['/etc/secret.png', 'page'],
    ['.hidden/x.png', 'illustrations'],
    ['One.md', 'page'],
    ['Chapters/images/sunset.jpg', 'cover'],
    ['linked/secret.png', 'page'],
  ])('%s is no picture for the home %s', async (src, home) => {
    const { project, root } = await sunset()
    const outside = tempFolder({ 'secret.png': 'secret' })
    symlinkSync(outside, join(root, 'Chapters/linked'))
    await expect(readPagePicture(project, src, home)).rejects.toThrow(NOT_OURS)
    await expect(savePagePicture(project, src, EDITED, 'png', home)).rejects.toThrow(NOT_OURS)
    // The save did not write through the link either.
    expect(readdirSync(outside)).toEqual(['secret.png'])
  })

  test('drawings, giants and scraps are refused', async () => {
    const { project, root } = await tempBook({ 'Illustrations/map.svg': '<svg/>', 'Cover/front.png': '' })
    // Lengthens the empty file to 61 MiB, just over the limit of 60, without writing that much
    // data. The size is checked before anything is read.
    truncateSync(join(root, 'Cover/front.png'), 61 * 1024 * 1024)
    await expect(readPagePicture(project, 'map.svg', 'illustrations')).rejects.toThrow('Only a photo')
    await expect(readPagePicture(project, 'Cover/front.png', 'cover')).rejects.toThrow('too large to edit')
    // Seven bytes is one fewer than the least that may be saved.
    await expect(savePagePicture(project, 'Cover/front.png', new Uint8Array(7), 'png', 'cover')).rejects.toThrow(
      'could not be saved',
    )
  })
})

describe('missing illustrations', () => {
  const naming = (...names: string[]) => names.map((name) => `<!-- ILLUS: ${name} -->`).join('\n')

  test('the pages of the book and the notes are checked, each name once', async () => {
    const { project } = await tempBook({
      'Chapters/One.md': naming(
        'here.png | A caption',
        'maps/b.png',
        '../out.png',
        '/out.png',
        '',
        'é.png'.normalize('NFC'),
      ),
      'Production Notes/Note.md': `${naming('maps/b.png')}\n<!-- illus: c.png -->`,
      'Journal/Private.md': naming('private.png'),
      'Illustrations/here.png': '',
      ['Illustrations/é.png'.normalize('NFD')]: '',
      '../ILLUSTRATIONS/other.png': '',
    })
    // The four names are here.png, maps/b.png, é.png and c.png. The accented one is spelled
    // differently on the page and on the disk, yet has to count as found.
    const missing = ['maps/b.png', 'c.png']
    // The illustrations folder above holds neither missing picture, so it is not offered.
    expect(await checkPictures(project)).toEqual({ total: 4, missing, lookedIn: 'Book/Illustrations', above: null })
    expect(await bookAbove(project)).toBeUndefined()
  })

  const halfAbove = (files: FileTree, keys: object) => tempBook({ '../ILLUSTRATIONS/a.png': '', ...files }, keys)

  // One of the two missing pictures lies above, which is exactly half and just enough.
  test('the folder above becomes the same book, with its marks, parts, private pages and cover', async () => {
    const { project, root } = await halfAbove(
      { 'Text/Part 1/One.md': naming('a.png', 'b.png'), 'Journal/Private.md': '', '../production_notes/Note.md': '' },
      {
        folders: { chapters: 'Text', parts: ['Part 1'] },
        plain: ['Part 1/One.md'],
        leftOut: ['Text/Part 1/One.md'],
        status: { 'Text/Part 1/One.md': 'review' },
        meta: { cover: 'Cover/front.png', printCover: '' },
        style: { ornamentImage: 'Cover/leaf.png', sceneBreakImage: 'Cover/star.png' },
      },
    )
    // Only the folder's name is given, here that of a temporary folder, so its fixed start is all
    // that can be compared.
    expect((await checkPictures(project)).above).toMatch('penmark-')
    expect(await bookAbove(project)).toBe(dirname(root))
    // `leftOut` and `status` name pages from the book folder and must gain `Book/`; `plain` names
    // them from the chapters folder and must not. The notes folder found above replaces the book's
    // own, while the journal stays inside `Book`.
    expect(await loadProject(dirname(root))).toMatchObject({
      folders: { chapters: 'Book/Text', illustrations: 'ILLUSTRATIONS', cover: 'Book/Cover' },
      chapters: [{ file: 'Book/Text/Part 1/One.md', kind: 'plain', leftOut: true, status: 'review' }],
      journal: [{ file: 'Book/Journal/Private.md' }],
      notes: [{ file: 'production_notes/Note.md' }],
      extras: [],
      meta: { cover: 'Book/Cover/front.png', printCover: '' },
      style: { ornamentImage: 'Book/Cover/leaf.png', sceneBreakImage: 'Book/Cover/star.png' },
    })
  })

  test('a folder above that is a book already is not written to', async () => {
    const { project, root, read } = await halfAbove({ 'One.md': naming('a.png') }, { folders: { chapters: '' } })
    // This is not even valid JSON: that the file exists is enough to leave it alone.
    writeFiles(dirname(root), { 'book.json': 'theirs' })
    expect(await bookAbove(project)).toBe(dirname(root))
    expect(read('../book.json')).toBe('theirs')
  })
})
