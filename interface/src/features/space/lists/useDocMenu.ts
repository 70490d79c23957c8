/*
 * Makes the menu of a document: pinning, moving, duplicating and deleting. The hook returns a
 * function that takes the document on a long press, so one call serves whichever document is
 * passed. Moving and deleting lead to a second dialog before anything changes.
 */
import { useI18n } from '@/i18n/i18n'
import { askConfirm, choose } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { stripBidi } from '@/lib/text/safety'
import { titleOf } from '../docs/kinds'
import { duplicateDoc, patchMeta, removeDoc, type SpaceDocMeta, spaceSnapshot } from '../docs/store'

/** What can be done with a document of a list. */
export function useDocMenu(owner: string) {
  const { text, fill } = useI18n()
  const { space, common } = text

  function chooseFolder({ id }: SpaceDocMeta) {
    // The place with a null id comes first and takes the document out of its folder. Folders are
    // read at the press, so the choices are those of that moment.
    const places = [{ id: null, name: space.noFolder }, ...spaceSnapshot(owner).folders]
    const choices = places.map(place => ({
      label: place.name,
      onPress: () => patchMeta(owner, id, { folderId: place.id }),
    }))
    choose(space.moveTo, '', choices, common.cancel)
  }

  function askDelete(doc: SpaceDocMeta) {
    const onPress = () => removeDoc(owner, doc.id)
    const question = fill(space.deleteQuestion, { title: titleOf(doc, text) })
    askConfirm(question, space.deleteCopy, { label: space.delete, danger: true, onPress }, common.cancel)
  }

  return (doc: SpaceDocMeta) => {
    haptics.tap()
    const { id, pinned } = doc
    const choices = [
      {
        label: pinned ? space.unpin : space.pin,
        // Turns round the state the document had when the menu opened, which is also what the
        // label was chosen by.
        onPress: () => patchMeta(owner, id, { pinned: !pinned }),
      },
      ...(spaceSnapshot(owner).folders.length
        ? [{ label: space.moveTo, onPress: () => chooseFolder(doc) }]
        : []),
      { label: space.duplicate, onPress: () => void duplicateDoc(owner, id, stripBidi(space.copySuffix)) },
      { label: space.delete, danger: true, onPress: () => askDelete(doc) },
    ]
    choose(titleOf(doc, text), '', choices, common.cancel)
  }
}
