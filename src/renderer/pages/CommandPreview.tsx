import styles from './CommandPreview.module.css'

export function CommandPreview({ text }: { text: string }) {
  return <pre className={`command-preview ${styles.preview}`}>{text}</pre>
}
