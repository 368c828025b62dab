import { loadProject } from '../../core/book/loadProject'
import { setChecked, setTranslationKeyDirs } from '../../core/book/translationLink'
import { originalDetails, readOriginalPage } from '../../core/book/translationOriginal'
import { originalGoing } from '../../core/exchange/packedOriginal'
import { otherDataFolders } from '../../core/files/dataFolder'
import { makeTranslation } from '../../core/translation/makeTranslation'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { APP_NAMES } from '../../shared/shell/site'
import { cannotTranslate, mayCompareCopy, TRANSLATOR_ONLY } from '../../shared/translation/original'
import { asText } from '../../shared/values'
import { translationRightsNow } from '../ai/translationRights'
import { openProject } from '../book/openBook'
import type { Host } from '../host'

export function registerTranslation(host: Host): void {
  const { env, book } = host
  const others = env.switches.MRVA_USER_DATA
    ? []
    : otherDataFolders(env.paths.appData, APP_NAMES.penmark, env.dataFolder)
  setTranslationKeyDirs(env.dataFolder, others)

  const mayCompare = async (project: ProjectRecord) =>
    mayCompareCopy(project) || (await translationRightsNow(host)).review

  async function bookToCompare(): Promise<ProjectRecord> {
    const project = book.current()
    return (await mayCompare(project)) ? project : refuse(TRANSLATOR_ONLY)
  }

  host.handle('makeTranslation', async (language) => {
    const project = book.current()
    const why = cannotTranslate(project) ?? ((await translationRightsNow(host)).translate ? undefined : TRANSLATOR_ONLY)
    if (why) refuse(why)
    return openProject(host, await makeTranslation(project, asText(language)))
  })

  host.handle('checkTranslationPage', async (page, on, by) => {
    const project = await bookToCompare()
    await setChecked(project, page, on, by)
    return book.adoptIfCurrent(await loadProject(project.folder))
  })

  host.handle('originalDetails', async () => {
    const project = book.current()
    return ((await mayCompare(project)) && (await originalDetails(project))) || null
  })

  host.handle('originalGoing', () => originalGoing(book.current()))
  host.handle('originalPage', async (page) => readOriginalPage(await bookToCompare(), page))
}
