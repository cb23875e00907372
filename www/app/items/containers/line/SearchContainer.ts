import { LineContainer } from './LineContainer.ts';

export declare class SearchContainer extends LineContainer {}
