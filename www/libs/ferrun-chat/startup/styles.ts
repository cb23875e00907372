/** Every sheet of the library. Each keeps its rules under the tags or classes of its own pieces. */
const sheets = import.meta.glob<string>('../**/*.css', { eager: true, query: '?inline', import: 'default' });

const id = 'ferrun-chat-styles';

export function insertStyles(): void {
  if (document.getElementById(id)) return;
  const style = document.createElement('style');
  style.id = id;
  style.textContent = Object.values(sheets).join('\n');
  document.head.append(style);
}
