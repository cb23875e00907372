// Loaded before the time of a test runs.
import '../globals.ts';

/** Has each named model answer with the given members. Call it after the device's start. */
export async function playModels(members: Record<string, object>): Promise<void> {
  const { globals } = await import('../globals.ts');
  for (const [name, played] of Object.entries(members)) {
    Object.assign(globals[name as keyof typeof globals], played);
  }
}
