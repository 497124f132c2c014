import { type ReactNode, useEffect, useId, useRef } from 'react'
import { Button } from '../../widgets/Button.tsx'
import { useProfile, useProfileState } from './profile-context.ts'
import styles from './SkillEditor.module.css'

/** The operator's own notes on an installed skill. */
export function SkillEditor() {
  const editor = useProfileState((state) => state.editor)
  return editor && <Editor key={editor.skill.id} />
}

function Editor() {
  const { skills } = useProfile()
  const { skill, view } = useProfileState((state) => state.editor!)
  const notes = useProfileState((state) => state.notes)
  const isSaving = useProfileState((state) => state.isSaving)
  const id = useId()
  const editor = useRef<HTMLElement>(null)
  const { label, sourcePath, isBundled } = skill
  const { manifest, skillMarkdown, lessons, paths } = view
  useEffect(() => {
    editor.current!.scrollIntoView({ block: 'nearest' })
    editor.current!.querySelector('textarea')!.focus({ preventScroll: true })
  }, [])

  return (
    <section ref={editor} aria-label={`${label} personalization`} className={styles.editor}>
      <header>
        <div>
          <h3>{label}</h3>
          <p>Local personalization overlay. The base skill remains updateable.</p>
        </div>
        <Button title="Close skill editor" onClick={skills.closeEditor}>
          Close
        </Button>
      </header>
      <Place text="Installed:" path={paths.installDir || manifest.installedPath}>
        <Button
          look="quiet"
          aria-label={`Reveal installed folder for ${label}`}
          title="Show this folder in Finder/Explorer"
          onClick={() => skills.reveal(paths.installDir, 'the installed folder')}
        >
          Reveal
        </Button>
      </Place>
      <Place text="Base:" path={manifest.sourceRel}>
        {!isBundled && (
          <Button
            look="quiet"
            aria-label={`Reveal source skill for ${label} in the Core`}
            title="Show the Core's base skill files in Finder/Explorer"
            onClick={() => skills.reveal(sourcePath, 'the base skill source')}
          >
            Reveal source
          </Button>
        )}
      </Place>
      {skillMarkdown.trim() && (
        <details>
          <summary>Base SKILL.md — read-only; updates come from the Core</summary>
          <pre>{skillMarkdown}</pre>
        </details>
      )}
      <div className={styles.notes}>
        <label htmlFor={id}>Personalization</label>
        <Button
          look="quiet"
          aria-label={`personalization.md — Reveal for ${label}`}
          title="Show personalization.md in Finder/Explorer"
          onClick={() => skills.reveal(paths.personalizationPath, 'personalization.md')}
        >
          personalization.md — Reveal
        </Button>
        <p>
          Add workflow preferences, examples that worked, constraints, and improvement notes. These
          notes stay local to this install.
        </p>
        <textarea
          id={id}
          rows={10}
          value={notes}
          onChange={(event) => skills.write(event.target.value)}
        />
      </div>
      <div className={styles.save}>
        <Button look="primary" disabled={isSaving} onClick={skills.save}>
          {isSaving ? 'Saving...' : 'Save personalization'}
        </Button>
        <span>
          {lessons.length === 0
            ? 'No lessons yet — lessons.jsonl fills as the officer works.'
            : `${lessons.length} recent lesson entries`}
        </span>
      </div>
      {lessons.length > 0 && (
        <details>
          <summary>Lessons log — last {lessons.length} entries from lessons.jsonl</summary>
          <Button
            look="quiet"
            aria-label={`Open lessons.jsonl for ${label}`}
            title="Open the raw lessons log in your default editor"
            onClick={() => skills.open(paths.lessonsPath, 'lessons.jsonl')}
          >
            Open lessons.jsonl
          </Button>
          <ol>
            {lessons.map((lesson, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a lesson may be learned twice.
              <li key={index}>
                <code>{lesson}</code>
              </li>
            ))}
          </ol>
        </details>
      )}
    </section>
  )
}

interface PlaceProps {
  text: string
  path: string
  children: ReactNode
}

function Place({ text, path, children }: PlaceProps) {
  return (
    <p className={styles.place}>
      {text} <code>{path}</code>
      {children}
    </p>
  )
}
