import { useState } from 'react'
import { Button } from '../../widgets/Button.tsx'
import { useStore } from '../../workbench/store.ts'
import type { Say } from '../../workbench/toaster.ts'
import { ChoicesButton } from '../parts/ChoicesButton.tsx'
import styles from './SavedViews.module.css'
import { type SavedTaskView, storedTaskViews, withSavedView } from './view-preferences.ts'

interface SavedViewsProps {
  current: Omit<SavedTaskView, 'name'>
  onApply: (view: SavedTaskView) => void
  announce: Say
}

export function SavedViews({ current, onApply, announce }: SavedViewsProps) {
  const views = useStore(storedTaskViews)
  const [name, setName] = useState('')

  function save(): void {
    if (!name.trim()) return
    const view = { ...current, name }
    if (!withSavedView(views, view)) {
      announce(`There are ${views.length} saved views, which is all that is kept`, 'warn')
      return
    }
    storedTaskViews.change((views) => withSavedView(views, view) ?? views)
    setName('')
  }

  return (
    <ChoicesButton
      popoverLabel="Saved views"
      isMarked={views.length > 0}
      content={(close) => (
        <div className={styles.views}>
          {views.length === 0 && <p>No saved views yet. Set up the toolbar, then save it here.</p>}
          {views.map((view) => (
            <div key={view.name}>
              <Button
                look="quiet"
                onClick={() => {
                  close()
                  onApply(view)
                }}
              >
                <span>{view.name}</span>
              </Button>
              <Button
                look="quiet"
                aria-label={`Delete saved view ${view.name}`}
                onClick={() =>
                  storedTaskViews.change((views) => views.filter(({ name }) => name !== view.name))
                }
              >
                ×
              </Button>
            </div>
          ))}
          <div>
            <input
              type="text"
              value={name}
              placeholder="Save current as"
              aria-label="Name for the current view"
              onChange={(event) => setName(event.target.value)}
              onKeyDown={(event) => {
                if (event.key === 'Enter' && !event.nativeEvent.isComposing) save()
              }}
            />
            <Button disabled={!name.trim()} onClick={save}>
              Save
            </Button>
          </div>
        </div>
      )}
    >
      Views{views.length > 0 && ` (${views.length})`} ▾
    </ChoicesButton>
  )
}
