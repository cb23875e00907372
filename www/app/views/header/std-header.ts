import type { View } from '../../core/view/view.ts';
import { Header, type HeaderOptions, type ViewHeader } from './header.ts';

interface TitleOptions {
  title: string;
  options?: HeaderOptions;
}

/** Gives the view the standard header. */
export function stdHeader(view: View, { title, options }: TitleOptions, noContainer = false): ViewHeader {
  return Header.setHeader(view, title, { ...options, noContainer });
}
